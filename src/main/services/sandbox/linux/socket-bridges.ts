/** Connects ports of this computer with sockets in folders that a sandbox shares. */

import { once } from 'node:events';
import { constants } from 'node:fs';
import { chmod, type FileHandle, lstat, open, rm } from 'node:fs/promises';
import { connect, type Socket } from 'node:net';
import { join } from 'node:path/posix';
import { Bridge } from '../bridge.ts';

/** Systems cut longer names, or refuse them. */
const MAX_SOCKET_PATH = 100;
/** Opens a file only to hold it: whoever replaces its name meanwhile changes nothing. */
const LINUX_O_PATH = 0x20_0000;

export interface SocketBridge {
  readonly path: string;
  close(): Promise<void>;
}

export interface PortForward {
  readonly port: number;
  close(): Promise<void>;
}

/** Lets a sandbox reach a port of this computer at `NAME.sock` in the folder. */
export async function bridgeUnixToPort(
  dir: string,
  name: string,
  targetPort: number,
): Promise<SocketBridge> {
  const path = assertSocketPath(join(dir, `${name}.sock`));
  await rm(path, { force: true });
  const bridge = new Bridge(client => {
    bridge.splice(client, connect({ host: '127.0.0.1', port: targetPort, allowHalfOpen: true }));
  });
  bridge.server.listen(path);
  await once(bridge.server, 'listening');
  await chmod(path, 0o600).catch(() => {});
  return {
    path,
    close: () => bridge.close(() => rm(path, { force: true }).catch(() => {})),
  };
}

/**
 * Lets this computer reach a server in a sandbox at a port that the system chose. As long as the
 * server's socket isn't there, connections end at once.
 */
export async function forwardPortToUnix(
  path: string,
  uid = process.getuid?.(),
  os: NodeJS.Platform = process.platform,
): Promise<PortForward> {
  assertSocketPath(path);
  const settling = new Set<Promise<void>>();
  const reach = async (client: Socket) => {
    // The guest can put anything in the place of its socket: a link to one of the host's, too.
    const held = os === 'linux' ? await open(path, LINUX_O_PATH | constants.O_NOFOLLOW) : null;
    try {
      const status = await (held?.stat() ?? lstat(path));
      const isOwn = uid === undefined || status.uid === uid;
      if (bridge.isClosed || client.destroyed || !status.isSocket() || !isOwn) {
        client.destroy();
        return;
      }
      const target = connect({ path: heldPath(held) ?? path, allowHalfOpen: true });
      bridge.splice(client, target);
      await settled(target);
    } finally {
      await held?.close();
    }
  };
  const bridge = new Bridge(client => {
    const attempt = reach(client).catch(() => void client.destroy());
    settling.add(attempt);
    attempt.finally(() => settling.delete(attempt));
  });
  bridge.server.listen(0, '127.0.0.1');
  await once(bridge.server, 'listening');
  const address = bridge.server.address();
  if (!address || typeof address === 'string') throw new Error('no free port');
  return {
    port: address.port,
    close: () => bridge.close(async () => void (await Promise.all(settling))),
  };
}

function assertSocketPath(path: string): string {
  if (Buffer.byteLength(path) > MAX_SOCKET_PATH)
    throw new Error(`unix socket path too long: ${path}`);
  return path;
}

function heldPath(held: FileHandle | null): string | null {
  return held && `/proc/self/fd/${held.fd}`;
}

/** Once it is connected, or never will be. */
function settled(socket: Socket): Promise<void> {
  return new Promise(resolve => {
    for (const event of ['connect', 'close', 'error']) socket.once(event, () => resolve());
  });
}
