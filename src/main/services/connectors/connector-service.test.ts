import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import {
  createServer,
  type IncomingHttpHeaders,
  type RequestListener,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { expect, onTestFinished, test } from 'vitest';
import { processesWith } from '../../../../test/support/processes.ts';
import type { ConnectorCatalogEntry } from '../../../domain/connectors/connector-catalog.ts';
import { redactSecrets } from '../log/secrets.ts';
import { plainConnectors } from './fixtures/plain-connectors.ts';

const KEY = 'key-with-"quotes"';
const PROGRAM = '@modelcontextprotocol/server-everything/dist/index.js';

test('a key goes to its own service only, and a new one takes its place', async () => {
  const service = await serviceWithKeys();
  const { connectors, rows } = connectorsOf(service.entry);
  await expect(connectors.connect('mail')).rejects.toThrow('connector-api-key-required');
  expect(await connectors.connect('mail', { apiKey: KEY })).toBe(1);
  expect(await connectors.connect('mail', { apiKey: 'another-key' })).toBe(1);
  expect(service.headers.at(0)?.['x-key']).toBe(`Token ${KEY}`);
  expect(service.headers.at(-1)?.['x-key']).toBe('Token another-key');
  expect(rows.get('mail')).toBe('{"apiKey":"another-key"}');
  expect(redactSecrets(`${encodeURIComponent(KEY)} ${JSON.stringify({ KEY })}`)).toBe(
    '*** {"KEY":"***"}',
  );

  await connectors.disconnect('mail', false);
  const elsewhere = await serviceWithKeys();
  service.redirectTo(elsewhere.entry.url);
  await expect(connectors.connect('mail')).rejects.toThrow('connector-api-key-connect-failed');
  expect(elsewhere.headers).toEqual([]);
});

test.each([
  [404, ''],
  [400, 'Bad Request: No valid session ID provided'],
])(
  'an agent goes on with a service that answers %i "%s" to a forgotten session',
  async (status, reason) => {
    const service = await serviceWithSessions(response => response.writeHead(status).end(reason));
    const { connectors, grants } = connectorsOf();
    await connectors.connect('imported', {
      server: { transport: 'http', url: service.url, headers: {} },
    });
    const { url } = await listening((...exchange) => void connectors.handleRequest(...exchange));
    const engine = new Client({ name: 'engine', version: '1' });
    const headers = { authorization: `Bearer ${grants.issue('imported')}` };
    const address = new URL('/connectors/imported', url);
    await engine.connect(
      new StreamableHTTPClientTransport(address, { requestInit: { headers } }) as Transport,
    );
    service.forget();
    expect((await engine.listTools()).tools).toHaveLength(1);
    service.forget();
    expect(await engine.callTool({ name: 'send' })).toEqual({ content: [] });
    expect(service.sent).toHaveLength(1);
  },
);

test('an imported command ends with all that it has started, and starts again when it ended', async () => {
  const { connectors } = connectorsOf();
  const mark = `CONNECTOR_TEST=${process.pid}`;
  const server = fileURLToPath(import.meta.resolve(PROGRAM));
  const [name = '', value = ''] = mark.split('=');
  await connectors.connect('imported', {
    server: {
      transport: 'stdio',
      command: 'sh',
      args: ['-c', `sleep 1000 & "$0" "$1"; exit`, process.execPath, server],
      env: { [name]: value },
    },
  });
  const running = processesWith(mark);
  expect(running.map(({ command }) => command)).toContain('sleep 1000');
  for (const { id } of running) process.kill(id, 'SIGKILL');
  await expect
    .poll(() => connectors.connect('imported', { interactive: false }))
    .toBeGreaterThan(1);
  await connectors.disconnect('imported');
  expect(processesWith(mark)).toEqual([]);
  await expect(connectors.connect('imported')).rejects.toThrow('Unknown remote connector');
});

function connectorsOf(entry?: ConnectorCatalogEntry) {
  const opened = plainConnectors({ catalogEntry: id => (id === entry?.id ? entry : undefined) });
  onTestFinished(() => opened.connectors.close());
  return opened;
}

async function listening(answer: RequestListener) {
  const server = createServer(answer);
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(async () => {
    server.closeAllConnections();
    server.close();
    await once(server, 'close');
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp` };
}

async function serviceWithSessions(refuse: (response: ServerResponse) => unknown) {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const sent: string[] = [];
  const begin = async () => {
    const tools = new McpServer({ name: 'mail', version: '1' });
    tools.registerTool('send', {}, async ({ sessionId = '' }) => {
      sent.push(sessionId);
      return { content: [] };
    });
    const transport: StreamableHTTPServerTransport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: id => void sessions.set(id, transport),
    });
    await tools.connect(transport as Transport);
    return transport;
  };
  const { url } = await listening(async (request, response) => {
    const id = request.headersDistinct['mcp-session-id']?.[0];
    const session = id === undefined ? await begin() : sessions.get(id);
    if (session) await session.handleRequest(request, response);
    else refuse(response);
  });
  return { url, sent, forget: () => sessions.clear() };
}

async function serviceWithKeys() {
  const headers: IncomingHttpHeaders[] = [];
  let elsewhere: string | undefined;
  const { url } = await listening(async (request, response) => {
    if (elsewhere !== undefined) {
      response.writeHead(307, { location: elsewhere }).end();
      return;
    }
    headers.push(request.headers);
    const tools = new McpServer({ name: 'mail', version: '1' });
    tools.registerTool('send', {}, async () => ({ content: [] }));
    const transport = new StreamableHTTPServerTransport();
    await tools.connect(transport as Transport);
    await transport.handleRequest(request, response);
  });
  const entry: ConnectorCatalogEntry = {
    id: 'mail',
    name: 'Mail',
    category: 'other',
    description: { ru: '', en: '' },
    transport: 'remote',
    auth: 'api-key',
    url,
    apiKey: { placement: 'header', name: 'X-Key', prefix: 'Token ' },
    checkedAt: '',
    evidence: [],
  };
  return {
    entry,
    headers,
    redirectTo(address: string) {
      elsewhere = address;
    },
  };
}
