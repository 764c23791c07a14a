/** The box in which a server's programs run: they see the system's programs and the server's folders, no others. */
import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import type { Readable } from 'node:stream';

export const GUEST_HOME = '/home/tarn';
export const GUEST_PATH = '/usr/local/bin:/usr/bin:/bin';
/** Nothing else of the system is there. */
const SYSTEM = ['/usr', '/bin', '/sbin', '/lib', '/lib64', '/etc'];

export interface BoxOptions {
  /** Stands in the place of a home folder. */
  readonly home: string;
  /** Folders of this computer by the paths under which they are seen. */
  readonly folders: Readonly<Record<string, string>>;
}

export interface BoxedProgram {
  readonly child: ChildProcessByStdio<null, Readable, Readable>;
  /** At once, with all that it has started. */
  end(): Promise<void>;
}

/**
 * Starts a program, before whose name there can be more arguments for `bwrap`. That must make no
 * session of its own for it: while the box is being made, only their group tells what belongs together.
 */
export function startInBox(
  box: BoxOptions,
  words: readonly string[],
  env: Readonly<Record<string, string>>,
): BoxedProgram {
  const child = spawn('bwrap', [...boxArguments(box), ...words], {
    env,
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const closed = new Promise(resolve => child.once('close', resolve));
  return {
    child,
    async end() {
      const isRunning = child.exitCode === null && child.signalCode === null;
      if (child.pid !== undefined && isRunning) process.kill(-child.pid, 'SIGKILL');
      await closed;
    },
  };
}

function boxArguments({ home, folders }: BoxOptions): readonly string[] {
  for (const folder of [home, ...Object.values(folders)]) mkdirSync(folder, { recursive: true });
  return [
    ...['--unshare-all', '--share-net', '--die-with-parent'],
    ...['--proc', '/proc', '--dev', '/dev', '--tmpfs', '/tmp'],
    ...SYSTEM.flatMap(folder => ['--ro-bind-try', folder, folder]),
    ...['--bind', home, GUEST_HOME],
    ...Object.entries(folders).flatMap(([guest, host]) => ['--bind', host, guest]),
  ];
}
