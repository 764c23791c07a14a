import { fork } from 'node:child_process';
import { once } from 'node:events';
import { get } from 'node:https';
import { certificate } from '../../src/main/services/egress-proxy/fixtures/certificate.ts';
import { remoteFetch } from '../../src/main/services/servers/transport/remote-fetch.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const GIGABYTE = 1024 ** 3;
const HOST = 'site.local';
const RUNS = 5;

/** Meant to be at least 0.8 times as fast as the reference. */
export const serverGigabyte: Benchmark = {
  name: 'gigabyte from a server through its transport',
  reference: 'the same with the runtime alone',
  async measure() {
    // In a process of its own, as it has in life.
    const server = fork(new URL('secure-server.ts', import.meta.url));
    const [port] = (await once(server, 'message')) as [number];
    const caPem = certificate.cert;
    const transport = remoteFetch({
      baseUrl: `https://${HOST}`,
      caPem,
      loopbackPorts: () => port,
    });
    // The path of a download: no other answer may be that long.
    const path = `/bytes/${GIGABYTE}`;
    const before = process.memoryUsage.rss();
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const ours = await timeOf(async () => {
        const { body } = await transport(`https://${HOST}/v1/cloud/download${path}`);
        assertWhole(await countBytes(body ?? []));
      });
      const reference = await timeOf(async () => {
        const request = get({ hostname: '127.0.0.1', port, path, ca: caPem, servername: HOST });
        const [answer] = await once(request, 'response');
        assertWhole(await countBytes(answer));
      });
      samples.push({ ours, reference });
    }
    const more = Math.round((process.memoryUsage.rss() - before) / 1024 ** 2);
    console.log(`  This process has taken ${more} MB more than before.`);
    transport.close();
    server.disconnect();
    return samples;
  },
};

async function countBytes(body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>): Promise<number> {
  let bytes = 0;
  for await (const chunk of body) bytes += chunk.length;
  return bytes;
}

function assertWhole(bytes: number): void {
  if (bytes !== GIGABYTE) throw new Error(`${bytes} bytes came`);
}
