import { expect, test } from 'vitest';
import { assertLoopbackPortFree, PortOwners, rewritePortArg } from './ports.ts';

test.each([
  ['x --port 0 --port 0', 'x --port 80 --port 0'],
  ['x --port=0 --port 0', 'x --port=80 --port 0'],
  ['x --port 5 0', 'x --port 5 0'],
])('%s becomes %s', (command, expected) => {
  expect(rewritePortArg(command.split(' '), 80).join(' ')).toBe(expected);
});

test.each([0, 65_536, 1.5])('%d is no port', async port => {
  const message = `server port must be an integer in 1..65535: ${port}`;
  await expect(assertLoopbackPortFree(port)).rejects.toThrow(message);
});

test('an old claim does not release the port of a newer one', () => {
  const owners = new PortOwners();
  const release = owners.claim(80);
  expect(() => owners.claim(80)).toThrow('port-taken-by-preview');
  release();
  owners.claim(80);
  release();
  expect(owners.has(80)).toBe(true);
});
