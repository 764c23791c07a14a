import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { EgressPolicies } from '../../src/main/services/egress-proxy/egress-policies.ts';
import { startEgressProxy } from '../../src/main/services/egress-proxy/egress-proxy.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';
import type { Errand } from './secure-client.ts';

const HOST = '127.0.0.1';
const GIGABYTE = 1024 ** 3;
const TOKENS = Array.from({ length: 15 }, (_, number) => `token-${number}`);
const TUNNELS_OF_EACH = 32;
const TUNNELS = TOKENS.length * TUNNELS_OF_EACH;

export const tunnelledGigabyte: Benchmark = {
  name: 'gigabyte over HTTPS through the egress proxy',
  reference: 'the same without a proxy',
  measure: () => compare({ runs: 3, path: `/bytes/${GIGABYTE}`, connections: 1, bytes: GIGABYTE }),
};

export const tunnelCrowd: Benchmark = {
  name: `${TUNNELS} tunnels of ${TOKENS.length} environments at once`,
  reference: 'as many direct connections',
  measure: () =>
    compare({
      runs: 2,
      path: `/together/${TUNNELS}`,
      connections: TUNNELS,
      bytes: TUNNELS * 'here'.length,
    }),
};

interface Comparison {
  readonly runs: number;
  readonly path: string;
  readonly connections: number;
  /** Of all connections together. */
  readonly bytes: number;
}

/** Server and client have processes of their own, as they have in life. */
async function compare({ runs, path, connections, bytes }: Comparison): Promise<readonly Sample[]> {
  const server = fork(new URL('secure-server.ts', import.meta.url));
  const client = fork(new URL('secure-client.ts', import.meta.url));
  const [port] = await once(server, 'message');
  const policies = new EgressPolicies();
  for (const token of TOKENS) {
    policies.set(token, { mode: 'router-only', allowlist: [], routerHost: `${HOST}:${port}` });
  }
  const proxy = await startEgressProxy({ host: HOST, policyFor: policies.policyFor });
  const proxies = Array.from({ length: connections }, (_, number) => {
    return `http://tarn:${TOKENS[number % TOKENS.length]}@${HOST}:${proxy.port}`;
  });
  const url = `https://${HOST}:${port}${path}`;
  const memory = watchMemory();
  const samples: Sample[] = [];
  for (let run = 0; run < runs; run += 1) {
    const ours = await timeOf(() => fetchAll(client, { url, proxies }, bytes));
    const direct = { url, proxies: proxies.map(() => '') };
    samples.push({ ours, reference: await timeOf(() => fetchAll(client, direct, bytes)) });
  }
  console.log(`  The proxy took up to ${memory.stop()} MB more than before.`);
  await proxy.close();
  server.disconnect();
  client.disconnect();
  return samples;
}

async function fetchAll(client: ChildProcess, errand: Errand, bytes: number): Promise<void> {
  client.send(errand);
  const [received] = await Promise.race([once(client, 'message'), once(client, 'exit')]);
  if (received !== bytes) throw new Error(`${received} of ${bytes} bytes came`);
}

function watchMemory() {
  const before = process.memoryUsage.rss();
  let most = before;
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 50);
  return {
    stop(): number {
      clearInterval(timer);
      return Math.round((most - before) / 1024 ** 2);
    },
  };
}
