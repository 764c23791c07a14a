/** A socket that belongs to a folder: whoever knows the folder can reach its listener. */
import { hash } from 'node:crypto';
import { chmodSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';

const isWindows = process.platform === 'win32';
const SOCKET = 'instance.sock';
/** The systems allow 103 and 107 bytes. */
const LONGEST_PATH = 100;
const ANSWER_LIMIT_MS = 2000;

/** The caller sees to it that nobody else listens there. Gives the function that ends it. */
export async function listenInFolder(folder: string, onCall: () => void): Promise<() => void> {
  const server = createServer(caller => {
    caller.on('error', () => {});
    caller.end();
    onCall();
  });
  const listening = Promise.withResolvers<void>();
  server.once('listening', listening.resolve).once('error', listening.reject);
  withSocketPath(folder, path => {
    if (!isWindows) rmSync(path, { force: true });
    server.listen(path);
  });
  await listening.promise;
  if (!isWindows) withSocketPath(folder, path => chmodSync(path, 0o600));
  server.unref();
  return () => withSocketPath(folder, () => server.close());
}

/** Whether somebody listens there; that one has then heard of the call. */
export function callFolder(folder: string): Promise<boolean> {
  return new Promise(resolve => {
    let reached = false;
    const socket = withSocketPath(folder, path => connect(path));
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket
      .once('connect', () => {
        reached = true;
      })
      .on('error', () => {})
      .once('close', () => resolve(reached))
      .resume();
  });
}

/**
 * The path of a socket must be short. From inside a deep folder it is, and the system reads it
 * while `use` runs, so nothing else ever meets the changed working folder.
 */
function withSocketPath<T>(folder: string, use: (path: string) => T): T {
  if (isWindows) {
    const name = hash('sha256', folder.toLowerCase());
    return use(`\\\\.\\pipe\\${name}`);
  }
  const path = join(folder, SOCKET);
  if (Buffer.byteLength(path) <= LONGEST_PATH) return use(path);
  const workingFolder = process.cwd();
  process.chdir(folder);
  try {
    return use(SOCKET);
  } finally {
    process.chdir(workingFolder);
  }
}
