import { fork } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { get } from 'node:https';
import { join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { certificate } from '../../src/main/services/egress-proxy/fixtures/certificate.ts';
import type { RemoteConnections } from '../../src/main/services/servers/connections/remote-connections.ts';
import { RemoteCloudStorage } from '../../src/main/services/servers/storage/remote-cloud-storage.ts';
import { remoteFetch } from '../../src/main/services/servers/transport/remote-fetch.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const BYTES = 512 * 1024 ** 2;
const PIECE = Buffer.alloc(1024 ** 2, 'x');
const BASE_URL = 'https://site.local';
const RUNS = 5;
const ID = '0'.repeat(64);

/** Meant to be at least 0.7 times as fast as the reference. */
export const cloudDownload: Benchmark = {
  name: '512 MB from the storage of the cloud into a file',
  reference: 'the same read, hashed and written by the runtime alone',
  async measure() {
    const server = fork(new URL('secure-server.ts', import.meta.url));
    const [port] = (await once(server, 'message')) as [number];
    await using folder = disposableFolder();
    const file = join(folder.path, 'archive.tar');
    const caPem = certificate.cert;
    const transport = remoteFetch({ baseUrl: BASE_URL, caPem, loopbackPorts: () => port });
    const storage = new RemoteCloudStorage(cloudOf(transport));
    const before = process.memoryUsage.rss();
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const ours = await timeOf(() => storage.download('cloud', ID, file));
      await rm(file);
      const reference = await timeOf(async () => {
        const path = `/bytes/${BYTES}`;
        const request = get({
          hostname: '127.0.0.1',
          port,
          path,
          ca: caPem,
          servername: 'site.local',
        });
        const [answer] = await once(request, 'response');
        const hash = createHash('sha256');
        const hashing = new Transform({
          transform(chunk, _, done) {
            hash.update(chunk);
            done(null, chunk);
          },
        });
        await pipeline(answer, hashing, createWriteStream(file, { flush: true }));
        hash.digest();
      });
      await rm(file);
      samples.push({ ours, reference });
    }
    const more = Math.round((process.memoryUsage.rss() - before) / 1024 ** 2);
    console.log(`  This process has taken ${more} MB more than before.`);
    transport.close();
    server.disconnect();
    return samples;
  },
};

/** Only what a download asks of it. */
function cloudOf(fetch: ReturnType<typeof remoteFetch>) {
  const hash = createHash('sha256');
  for (let hashed = 0; hashed < BYTES; hashed += PIECE.length) hash.update(PIECE);
  const times = { createdAt: 0, expiresAt: 0 };
  const kind = { kind: 'backup', state: 'committed', soleCopy: false };
  const object = { id: ID, hash: hash.digest('hex'), bytes: BYTES, ...kind, ...times };
  const grant = { url: `/v1/cloud/download/bytes/${BYTES}`, expiresInSeconds: 300 };
  return {
    get: () => ({ kind: 'cloud', status: 'connected' }),
    requestControl: async (_: string, path: string) =>
      path.endsWith('/download') ? grant : [object],
    clients: async () => ({ fetch, baseUrl: BASE_URL }),
  } as unknown as RemoteConnections;
}
