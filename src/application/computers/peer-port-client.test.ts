import { expect, test, vi } from 'vitest';
import type { RemoteControlEvent } from '../../domain/computers/remote-control.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { Emitter } from '../../shared/emitter.ts';
import { createPeerPortClient, type PeerPortOptions } from './peer-port-client.ts';

function driving(options: PeerPortOptions = {}) {
  const events = new Emitter<RemoteControlEvent>();
  const portCall = vi.fn<(...args: readonly unknown[]) => Promise<unknown>>(async () => 'done');
  const portUpload = vi.fn(async (_: string, name: string, data: string) => ({
    id: name,
    name,
    kind: 'file' as const,
    size: data.length,
  }));
  const subscribe = (listener: (event: RemoteControlEvent) => void) => events.subscribe(listener);
  const client = createPeerPortClient({ portCall, portUpload, subscribe }, 'desk', options);
  return { client, events, portCall, portUpload };
}

const refusal = (code: string) => new VerdalError(code);

test('a code is asked for until it is right, but three times at most', async () => {
  const codes = ['111111', '222222', '333333', '444444'];
  const { client, portCall } = driving({ askCode: async () => codes.shift() ?? null });
  portCall.mockRejectedValueOnce(refusal('approval-code-required'));
  portCall.mockRejectedValue(refusal('approval-code-invalid'));
  await expect(client.api.agent.stop('c1')).rejects.toThrow('approval-code-invalid');
  expect(portCall.mock.calls.map(([, , , code]) => code)).toEqual([
    undefined,
    '111111',
    '222222',
    '333333',
  ]);
});

test('nothing is called any more once the screens of that computer are gone', async () => {
  const { promise: typed, resolve } = Promise.withResolvers<string>();
  const { client, portCall } = driving({ askCode: () => typed });
  portCall.mockRejectedValueOnce(refusal('approval-code-required'));
  const stopping = client.api.agent.stop('c1');
  await new Promise(setImmediate);
  client.dispose();
  resolve('111111');
  await expect(stopping).rejects.toThrow('operation-cancelled');
  expect(portCall).toHaveBeenCalledTimes(1);
});

test('hears its own computer only, and takes files there', async () => {
  const { client, events, portUpload } = driving();
  const heard: unknown[] = [];
  client.api.onEvent(event => heard.push(event));
  for (const deviceId of ['lab', 'desk']) {
    events.emit({ type: 'port', deviceId, event: { port: 'catalog', of: deviceId } });
  }
  expect(heard).toEqual([{ port: 'catalog', of: 'desk' }]);
  const files = [new File(['Привет'], 'a.txt'), new File([], 'empty.txt')];
  expect(await client.api.sandbox.attachFiles(files)).toMatchObject([{ name: 'a.txt' }]);
  const data = Buffer.from('Привет').toString('base64');
  expect(portUpload.mock.calls).toEqual([['desk', 'a.txt', data]]);
});
