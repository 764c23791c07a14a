import { fork } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { request } from 'node:https';
import type { RemoteConnectionInput } from '../../src/domain/servers/remote-connections.ts';
import { RemoteConnections } from '../../src/main/services/servers/connections/remote-connections.ts';
import { ProjectFilesService } from '../../src/main/services/servers/projects/project-files-service.ts';
import { manifestDigest } from '../../src/main/services/servers/transfers/snapshot-source.ts';
import { Store } from '../../src/main/services/store/store.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const FILES = 100;
const FILE_BYTES = 2 * 1024 ** 2;
const ROUND_TRIP_MS = 50;
const RUNS = 5;

interface UploadsServer {
  readonly input: RemoteConnectionInput;
  readonly port: number;
  readonly plainPort: number;
}

/** Meant to take at most twice as long as the reference. */
export const projectUpload: Benchmark = {
  name: `project of ${FILES} files with 200 MB to a server 50 ms away`,
  reference: 'the same as one plain PUT',
  async measure() {
    const server = fork(new URL('uploads-server.ts', import.meta.url));
    const [{ input, ...ports }] = (await once(server, 'message')) as [UploadsServer];
    const lines = [await distantPort(ports.port), await distantPort(ports.plainPort)] as const;
    const [{ port }, { port: plainPort }] = lines;
    using folder = disposableFolder();
    const store = new Store(folder.path);
    const servers = new RemoteConnections(store, {
      isAvailable: async () => true,
      encrypt: async text => Buffer.from(text),
      decrypt: async sealed => Buffer.from(sealed).toString(),
    });
    const { id } = await servers.add({ ...input, address: `https://localhost:${port}` });
    const projects = new ProjectFilesService(servers, store);
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const contents = Array.from({ length: FILES }, () => randomBytes(FILE_BYTES));
      const ours = await timeOf(() => {
        const upload = { requestId: `run${run}`, label: 'Project', kind: 'workspace' } as const;
        return projects.upload(id, `run${run}`, sourceOf(contents), upload);
      });
      samples.push({ ours, reference: await timeOf(() => put(plainPort, contents)) });
    }
    servers.close();
    store.close();
    for (const { line } of lines) line.disconnect();
    server.disconnect();
    return samples;
  },
};

async function distantPort(near: number) {
  const line = fork(new URL('delayed-line.ts', import.meta.url), [`${near}`, `${ROUND_TRIP_MS}`]);
  const [port] = (await once(line, 'message')) as [number];
  return { line, port };
}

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
