import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { exposeInProcess, hostInterfaceAddress } from './gateway.ts';

test('a gateway leads to the service until it is closed, and then ends what is open', async () => {
  const service = createServer({ allowHalfOpen: true }, socket => {
    socket.resume().once('end', () => socket.end('heard all'));
  });
  service.listen(0, '127.0.0.1');
  await once(service, 'listening');
  const address = service.address();
  const gateway = await exposeInProcess(
    '127.0.0.1',
    typeof address === 'object' && address ? address.port : 0,
  );
  const dial = (allowHalfOpen = false) =>
    connect({ port: gateway.port, host: gateway.host, allowHalfOpen });

  const client = dial(true);
  client.end('hello');
  expect(await text(client)).toBe('heard all');

  const open = dial();
  await once(service, 'connection');
  const ended = once(open, 'close');
  open.resume();
  await Promise.all([gateway.close(), gateway.close()]);
  await ended;
  const [refusal] = await once(dial(), 'error');
  expect(refusal).toMatchObject({ code: 'ECONNREFUSED' });
  service.close();
});

test.each([
  ['vEthernet (WSL)', '172.20.0.1'],
  ['vEthernet (WSL (Hyper-V firewall))', '172.20.0.1'],
  ['vEthernet (WSLCore)', null],
  ['Ethernet', null],
])('the address in "%s" is %s', (name, address) => {
  const own = { address: '172.20.0.1', internal: false, netmask: '', mac: '', cidr: null };
  const interfaces = {
    [name]: [
      { ...own, family: 'IPv6' as const, scopeid: 0 },
      { ...own, family: 'IPv4' as const },
    ],
  };
  expect(hostInterfaceAddress(interfaces)).toBe(address);
});
