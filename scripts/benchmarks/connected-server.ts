/** A server of the user in a process of its own, and the application's connection to it. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import type {
  ConnectionKind,
  RemoteConnectionInput,
} from '../../src/domain/servers/remote-connections.ts';
import { RemoteConnections } from '../../src/main/services/servers/connections/remote-connections.ts';
import { Store } from '../../src/main/services/store/store.ts';
import type { ServerRouter } from '../../stand-ins/server/managed/engine-models.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';

interface UsersServer {
  readonly input: RemoteConnectionInput;
  readonly port: number;
  readonly plainPort: number;
  readonly project: string;
  /** Of its project. */
  readonly directory: string;
}

/** As far away as a round trip takes; `plainPort` leads as far. */
export async function connectedServer(
  roundTripMs = 0,
  kind: ConnectionKind = 'opencode',
  models?: ServerRouter,
) {
  const processes: ChildProcess[] = [];
  const start = async <Told>(file: string, words: readonly string[] = []): Promise<Told> => {
    const child = fork(new URL(file, import.meta.url), words);
    processes.unshift(child);
    const [told] = await once(child, 'message');
    return told;
  };
  const distant = (port: number) =>
    roundTripMs === 0 ? port : start<number>('delayed-line.ts', [`${port}`, `${roundTripMs}`]);

  const words = [kind, ...(models ? [models.url, models.key] : [])];
  const { input, project, directory, ...ports } = await start<UsersServer>(
    'users-server.ts',
    words,
  );
  const address = `https://localhost:${await distant(ports.port)}`;
  const plainPort = await distant(ports.plainPort);
  const folder = disposableFolder();
  const store = new Store(folder.path);
  const servers = new RemoteConnections(store, {
    isAvailable: async () => true,
    encrypt: async text => Buffer.from(text),
    decrypt: async sealed => Buffer.from(sealed).toString(),
  });
  const { id } = await servers.add({ ...input, address });
  return {
    servers,
    store,
    id,
    project,
    directory,
    plainPort,
    async [Symbol.asyncDispose]() {
      servers.close();
      store.close();
      folder.remove();
      for (const child of processes) child.disconnect();
    },
  };
}
