import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ConnectorGateway } from './connector-gateway.ts';

test('a call that one engine gives up ends at the connector, and no other call with its number', async () => {
  const { engine, tool } = await gateway();
  const ended: unknown[] = [];
  const waiting: (() => void)[] = [];
  tool('wait', signal => {
    signal.addEventListener('abort', () => ended.push('call'));
    return new Promise<void>(resolve => waiting.push(resolve));
  });
  const [one, other] = [await engine(), await engine()];
  const stop = new AbortController();
  const calls = [
    one.callTool({ name: 'wait' }, undefined, { signal: stop.signal }),
    other.callTool({ name: 'wait' }),
  ];
  await expect.poll(() => waiting.length).toBe(2);
  stop.abort();
  await expect(calls[0]).rejects.toThrow('aborted');
  await expect.poll(() => ended).toEqual(['call']);
  for (const finish of waiting) finish();
  expect(await calls[1]).toEqual({ content: [] });
});

test('a connection that the connector has closed costs a list nothing, and a call is not repeated', async () => {
  const { engine, tool, upstream } = await gateway();
  tool('send', async () => {});
  const reset = new TypeError('fetch failed', {
    cause: Object.assign(new Error('read'), { code: 'ECONNRESET' }),
  });
  const client = await engine();
  vi.spyOn(upstream, 'listTools').mockRejectedValueOnce(reset);
  expect((await client.listTools()).tools).toHaveLength(1);
  const sent = vi.spyOn(upstream, 'request').mockRejectedValue(reset);
  await expect(client.callTool({ name: 'send' })).rejects.toThrow(
    'Connector request failed. Reconnect it in Settings.',
  );
  expect(sent).toHaveBeenCalledTimes(1);
});

/** A gateway to one connector, whose tools the test brings. */
async function gateway() {
  const connector = new McpServer({ name: 'connector', version: '1' });
  const upstream = new Client({ name: 'upstream', version: '1' });
  const connected = { id: 'mail', version: '1', isAllowed: () => true, offered: async () => null };
  const answering = new ConnectorGateway(() => ({
    ...connected,
    reach: async () => upstream,
    current: () => upstream,
    approve: async () => ({ decision: 'allow' }),
  }));
  const server = createServer((request, response) => void answering.handle(request, response));
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  return {
    upstream,
    tool(name: string, work: (signal: AbortSignal) => Promise<void>) {
      connector.registerTool(name, {}, async ({ signal }) => {
        await work(signal);
        return { content: [] };
      });
    },
    async engine() {
      if (!connector.isConnected()) {
        const [here, there] = InMemoryTransport.createLinkedPair();
        await Promise.all([connector.connect(here), upstream.connect(there)]);
      }
      const client = new Client({ name: 'engine', version: '1' });
      const address = new URL(`http://127.0.0.1:${port}/connectors/mail`);
      await client.connect(new StreamableHTTPClientTransport(address) as Transport);
      return client;
    },
  };
}
