import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { ListRootsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import type { HostedServer } from '../../src/domain/connectors/connector-imports.ts';
import { HostedStdioTransport } from '../../src/main/services/connectors/connections/hosted-command.ts';
import { plainConnectors } from '../../src/main/services/connectors/fixtures/plain-connectors.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const CALLS = 200;
const PROGRAM = '@modelcontextprotocol/server-everything/dist/index.js';
const SERVER: HostedServer = {
  transport: 'stdio',
  command: process.execPath,
  args: [fileURLToPath(import.meta.resolve(PROGRAM))],
  env: {},
};

export const connectorCall: Benchmark = {
  name: 'call a connector through the gateway',
  reference: 'the same call made directly',
  async measure() {
    const { connectors, grants } = plainConnectors({
      // Allowed as soon as it is known whose call it is.
      approve: async (_id, _call, folder) => ({ decision: (await folder()) ? 'allow' : 'deny' }),
    });
    await connectors.connect('everything', { server: SERVER });
    const gateway = createServer((request, response) => {
      void connectors.handleRequest(request, response);
    });
    await new Promise<void>(resolve => gateway.listen(0, '127.0.0.1', resolve));
    const { port } = gateway.address() as AddressInfo;

    const engine = new Client({ name: 'engine', version: '1' }, { capabilities: { roots: {} } });
    engine.setRequestHandler(ListRootsRequestSchema, () => ({ roots: [{ uri: 'file:///work' }] }));
    const headers = { authorization: `Bearer ${grants.issue('everything')}` };
    const address = new URL(`http://127.0.0.1:${port}/connectors/everything`);
    const road = new StreamableHTTPClientTransport(address, { requestInit: { headers } });
    await engine.connect(road as Transport);
    const direct = new Client({ name: 'direct', version: '1' });
    await direct.connect(new HostedStdioTransport(SERVER));

    const samples: Sample[] = [];
    for (let count = 0; count < CALLS; count += 1) {
      samples.push({ ours: await timeOfCall(engine), reference: await timeOfCall(direct) });
    }
    await Promise.all([engine.close(), direct.close(), connectors.close()]);
    gateway.close();
    gateway.closeAllConnections();
    return samples;
  },
};

async function timeOfCall(client: Client): Promise<number> {
  const start = performance.now();
  const { isError } = await client.callTool({ name: 'echo', arguments: { message: 'hi' } });
  if (isError) throw new Error('the call was refused');
  return performance.now() - start;
}
