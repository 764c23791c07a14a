/** The box in which a server's programs run: they see the system's programs and the server's folders, no others. */
import { mkdirSync } from 'node:fs';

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

/** For `bwrap`, which can take more before the program and its arguments. */
export function boxArguments({ home, folders }: BoxOptions): readonly string[] {
  for (const folder of [home, ...Object.values(folders)]) mkdirSync(folder, { recursive: true });
  return [
    ...['--unshare-all', '--share-net', '--die-with-parent', '--new-session'],
    ...['--proc', '/proc', '--dev', '/dev', '--tmpfs', '/tmp'],
    ...SYSTEM.flatMap(folder => ['--ro-bind-try', folder, folder]),
    ...['--bind', home, GUEST_HOME],
    ...Object.entries(folders).flatMap(([guest, host]) => ['--bind', host, guest]),
  ];
}
