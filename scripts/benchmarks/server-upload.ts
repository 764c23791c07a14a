import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { request } from 'node:https';
import { ProjectFilesService } from '../../src/main/services/servers/projects/project-files-service.ts';
import { manifestDigest } from '../../src/main/services/servers/transfers/snapshot-source.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';
import { connectedServer } from './connected-server.ts';

const FILES = 100;
const FILE_BYTES = 2 * 1024 ** 2;
const ROUND_TRIP_MS = 50;
const RUNS = 5;

/** Meant to take at most twice as long as the reference. */
export const projectUpload: Benchmark = {
  name: `project of ${FILES} files with 200 MB to a server 50 ms away`,
  reference: 'the same as one plain PUT',
  async measure() {
    await using server = await connectedServer(ROUND_TRIP_MS);
    const { servers, store, id, plainPort } = server;
    const projects = new ProjectFilesService(servers, store);
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const contents = Array.from({ length: FILES }, () => randomBytes(FILE_BYTES));
      const source = sourceOf(contents);
      const upload = { requestId: `run${run}`, label: 'Project', kind: 'workspace' } as const;
      const ours = await timeOf(() => projects.upload(id, `run${run}`, source, upload));
      samples.push({ ours, reference: await timeOf(() => put(plainPort, contents)) });
    }
    return samples;
  },
};

function sourceOf(contents: readonly Buffer[]) {
  const blocks = new Map(contents.map(content => [hash('sha256', content), content]));
  const files = [...blocks.keys()].map((digest, index) => {
    return { path: `${index}.bin`, digest, bytes: FILE_BYTES, executable: false };
  });
  const manifest = { version: 1, files } as const;
  const readBlock = async (digest: string) => blocks.get(digest) ?? Buffer.of();
  return { manifest, manifestDigest: manifestDigest(manifest), readBlock };
}

async function put(port: number, contents: readonly Buffer[]): Promise<void> {
  const options = { hostname: '127.0.0.1', port, method: 'PUT', rejectUnauthorized: false };
  const asked = request(options);
  const answered = once(asked, 'response');
  for (const content of contents) if (!asked.write(content)) await once(asked, 'drain');
  asked.end();
  const [answer] = await answered;
  await once(answer.resume(), 'end');
}
