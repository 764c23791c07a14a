import { once } from 'node:events';
import { request } from 'node:http';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { expect, onTestFinished, test } from 'vitest';
import { startHostBridge } from './bridge-server.ts';
import type { HostBridgeOptions } from './host-bridge.ts';
import { registerUiTools } from './register-ui-tools.ts';

const MAX_BODY_BYTES = 1_048_576;
const PING = { jsonrpc: '2.0', id: 1, method: 'ping' };

test('an engine finds the tools of the application, and each answers what the model is to know', async () => {
  const { connect } = await bridgeWithTools();
  const engine = await connect();
  const { tools } = await engine.listTools();
  expect(tools.map(({ name }) => name)).toEqual([
    'ui_recap',
    'ui_chapter',
    'ui_show',
    'ui_widget',
    'ui_send_file',
    'ui_propose_task',
  ]);
  const calls = [
    ['ui_recap', { recap: 'Done.', actions: [{ kind: 'open_changes', label: 'See' }] }, 'recap'],
    ['ui_chapter', { title: 'Tests' }, 'chapter'],
    ['ui_show', { pane: 'files', path: '/a', line: 1 }, 'pane'],
    ['ui_widget', { title: 'Map', html: 'Ж'.repeat(262_144) }, 'widget'],
    ['ui_send_file', { path: '/a' }, 'file'],
    ['ui_propose_task', { title: 'Update', brief: 'Update it.' }, 'proposal card'],
  ] as const;
  for (const [name, input, subject] of calls) {
    const answer = await engine.callTool({ name, arguments: input });
    const says = expect.stringMatching(`^ok: the ${subject} `);
    expect(answer).toEqual({ content: [{ type: 'text', text: says }] });
  }
});

const CHANGES = { kind: 'open_changes', label: 'See' };

test.each([
  [
    { actions: Array(4).fill(CHANGES), colour: 'red' },
    /^actions: Too big.+; arguments: .*"colour"$/,
  ],
  [{ actions: [{ ...CHANGES, label: '' }] }, /^actions\.0\.label: Too small/],
])(
  'a call with %j will show no card, and the model is told all that is wrong',
  async (more, faults) => {
    const { connect } = await bridgeWithTools();
    const engine = await connect();
    const call = { name: 'ui_recap', arguments: { recap: 'Done.', ...more } };
    expect(await engine.callTool(call)).toEqual({
      content: [{ type: 'text', text: expect.stringMatching(faults) }],
      isError: true,
    });
  },
);

test('refuses in the form of the protocol what it does not serve', async () => {
  const { ask, issue, connect } = await bridgeWithTools();
  const bearer = { authorization: `bearer ${issue()}` };
  const theirs = { ...bearer, 'mcp-session-id': sessionIdOf(await connect('another chat')) };
  const lost = { ...bearer, 'mcp-session-id': 'lost' };
  const twice = { authorization: `Bearer ${issue()} ${issue()}` };
  const post = { method: 'POST', body: JSON.stringify(PING) };
  const cases = [
    ['/mcp', {}, 401, -32001, 'Unauthorized'],
    ['/mcp', { headers: { authorization: `Bearer ${issue()}x` } }, 401, -32001, 'Unauthorized'],
    ['/mcp', { headers: twice }, 401, -32001, 'Unauthorized'],
    ['/mcp/', { headers: bearer }, 404, -32601, 'Not found'],
    ['/mcp?a=b', { headers: bearer }, 400, -32000, 'Bad request: missing session'],
    ['/mcp', { headers: lost }, 404, -32000, 'Session not found'],
    ['/mcp', { headers: theirs }, 403, -32003, 'Forbidden'],
    ['/mcp', { method: 'DELETE', headers: theirs }, 403, -32003, 'Forbidden'],
    ['/mcp', { method: 'PUT', headers: bearer }, 405, -32000, 'Method not allowed'],
    ['/mcp', { ...post, headers: bearer }, 400, -32000, 'Bad request: missing session'],
    ['/mcp', { ...post, headers: lost }, 404, -32000, 'Session not found'],
    ['/mcp', { ...post, headers: bearer, body: '{' }, 400, -32700, 'Parse error'],
  ] as const;
  for (const [path, init, status, code, message] of cases) {
    const answer = await ask(path, init);
    expect(await answer.json()).toEqual({ jsonrpc: '2.0', error: { code, message }, id: null });
    expect(answer.status).toBe(status);
  }
  const { headers } = await ask('/mcp');
  expect(headers.get('www-authenticate')).toBe('Bearer realm="tarn-host-bridge"');
});

test('takes a message of a megabyte, and tells of the limit when there is one byte more', async () => {
  const { ask, issue } = await bridgeWithTools();
  const headers = { authorization: `Bearer ${issue()}` };
  const post = (size: number) =>
    ask('/mcp', { method: 'POST', headers, body: JSON.stringify(PING).padEnd(size) });
  expect((await post(MAX_BODY_BYTES)).status).toBe(400);
  const refused = await post(MAX_BODY_BYTES + 1);
  expect(refused.status).toBe(413);
  expect(await refused.text()).toContain('Request body exceeds the 1048576-byte limit');
  expect((await post(20 * MAX_BODY_BYTES)).status).toBe(413);
});

test('a seventeenth session ends the oldest of its token, and no other', async () => {
  const { connect } = await bridgeWithTools();
  const other = await connect('another chat');
  const engines = [];
  for (let count = 0; count < 17; count += 1) engines.push(await connect());
  const [oldest, ...newest] = engines;
  await expect(oldest?.listTools()).rejects.toThrow('Session not found');
  for (const engine of [other, ...newest]) await engine.ping();
});

test('a token ends with its environment, and its sessions with it', async () => {
  const { bridge, ask, issue, connect } = await bridgeWithTools();
  const engine = await connect();
  const sessionId = sessionIdOf(engine);
  const other = await connect('another chat');
  const token = issue();
  expect(issue()).toBe(token);
  const headers = { authorization: `Bearer ${token}`, expect: '100-continue' };
  const upload = request(bridge.url, { method: 'POST', headers });
  upload.flushHeaders();
  await once(upload, 'continue');
  bridge.revokeSessionToken('*');
  upload.end('{}');
  const [answer] = await once(upload, 'response');
  expect(answer.statusCode).toBe(401);
  answer.resume();
  await expect(engine.ping()).rejects.toThrow('Unauthorized');
  await other.ping();
  expect(issue()).not.toBe(token);
  // The new token doesn't open the old session again.
  const renewed = { authorization: `Bearer ${issue()}`, 'mcp-session-id': sessionId };
  expect((await ask('/mcp', { headers: renewed })).status).toBe(404);
});

test('a web page that passes for this computer can do nothing', async () => {
  const { bridge, connect } = await bridgeWithTools();
  const sessionId = sessionIdOf(await connect());
  for (const method of ['OPTIONS', 'GET', 'POST', 'DELETE']) {
    const page = request(bridge.url, {
      method,
      headers: {
        host: 'rebound.example',
        origin: 'http://rebound.example',
        'mcp-session-id': sessionId,
      },
    });
    page.end(method === 'POST' ? JSON.stringify(PING) : undefined);
    const [answer] = await once(page, 'response');
    expect(answer.statusCode).toBe(401);
    expect(Object.keys(answer.headers).join()).not.toContain('access-control');
    answer.resume();
  }
});

test('connectors hear of every request first, and a failure of theirs is told', async () => {
  const lines: string[] = [];
  const { ask } = await bridgeWithTools({
    log: line => lines.push(line),
    async connectorRequest({ url }, response) {
      if (url === '/connectors/broken') throw new Error('no grant');
      if (url !== '/connectors/mail') return false;
      response.end('mail');
      return true;
    },
  });
  expect(await (await ask('/connectors/mail')).text()).toBe('mail');
  expect((await ask('/other')).status).toBe(404);
  expect((await ask('/connectors/broken')).status).toBe(500);
  expect(lines).toContain('host-bridge: request failed: no grant');
});

test('a closed bridge issues no token and leaves nobody connected', async () => {
  const { bridge, issue, connect } = await bridgeWithTools();
  const engine = await connect();
  await Promise.all([bridge.close(), bridge.close()]);
  expect(issue).toThrow('host-bridge-closed');
  await expect(engine.ping()).rejects.toThrow();
});

async function bridgeWithTools(options: HostBridgeOptions = {}) {
  const bridge = await startHostBridge({
    registerTools: server => registerUiTools(server, async path => path === '/a'),
    ...options,
  });
  onTestFinished(() => bridge.close());
  return {
    bridge,
    issue: () => bridge.issueSessionToken('*'),
    ask: (path: string, init?: RequestInit) => fetch(new URL(path, bridge.url), init),
    /** An engine of the session key. */
    async connect(sessionKey = '*'): Promise<Client> {
      const headers = { authorization: `Bearer ${bridge.issueSessionToken(sessionKey)}` };
      const url = new URL(bridge.url);
      const transport = new StreamableHTTPClientTransport(url, { requestInit: { headers } });
      const engine = new Client({ name: 'engine', version: '1' });
      await engine.connect(transport as Transport);
      onTestFinished(() => engine.close());
      return engine;
    },
  };
}

function sessionIdOf({ transport }: Client): string {
  return transport?.sessionId ?? '';
}
