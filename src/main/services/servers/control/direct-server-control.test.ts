import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { BodyRooms, controlBody } from './control-body.ts';
import { DirectServerControl } from './direct-server-control.ts';

const MIB = 1024 ** 2;

/** A server that answers everything in one way, and the paths that it was asked for. */
function answering(status = 200, body = '{}') {
  const paths: string[] = [];
  const transport = async (input: string | URL | Request) => {
    paths.push(String(input));
    return new Response(body, { status });
  };
  const fetch = Object.assign(transport, { close() {} });
  const control = new DirectServerControl(async () => ({ baseUrl: 'https://s.test', fetch }));
  return { control, paths };
}

test.each<[number, string, string]>([
  [400, '{"error":"unknown-control-operation"}', 'unknown-control-operation'],
  [400, '{"error":"No Such Thing"}', 'remote-control-failed'],
  [401, '', 'remote-authentication-rejected'],
  [503, '<html>', 'remote-server-features-busy'],
  [404, '<html>', 'remote-server-features-unavailable'],
  [200, '<html>', 'remote-server-features-unavailable'],
  [200, '{"error":"outbox-full"}', 'outbox-full'],
  [200, '{"error":null}', 'remote-control-failed'],
])('%i with %s fails with "%s"', async (status, body, code) => {
  const { control } = answering(status, body);
  await expect(control.call('id', '/', 'memory.list')).rejects.toMatchObject({ code });
});

test('an answer may tell of an error beside other things', async () => {
  const told = { error: 'one-failed', items: [] };
  const { control } = answering(200, JSON.stringify(told));
  expect(await control.call('id', '/', 'memory.list')).toEqual(told);
});

test('only skills may be larger than 4 MiB, and nothing unknown is sent', async () => {
  const { control, paths } = answering();
  const payload = { text: 'x'.repeat(5 * MIB) };
  const note = control.call('id', '/', 'memory.write', payload);
  await expect(note).rejects.toThrow('remote-control-request-too-large');
  const unknown = control.call('id', '/', 'files.format' as 'memory.list');
  await expect(unknown).rejects.toThrow('remote-control-operation-invalid');
  await control.call('id', '/', 'skills.publish', payload);
  expect(paths).toEqual(['https://s.test/tarn/skills/publish']);
});

test('bytes travel as base64, whatever stands around them and was sent before', () => {
  const rooms = new BodyRooms();
  for (const size of [0, 1, 12 * 1024, 12 * 1024 + 2, MIB, 1]) {
    const data = randomBytes(size);
    const payload = { name: '"data":""}}', data, offset: 1 };
    const request = { operation: 'projects.put', directory: '/ü', payload } as const;
    const told = { ...request, payload: { ...payload, data: data.toString('base64') } };
    const body = controlBody(request, rooms) as Buffer<ArrayBuffer>;
    expect(JSON.parse(body.toString())).toEqual(told);
    rooms.giveBack(body);
  }
});
