import { resolve } from 'node:path';
import type { OsFamily } from '../shell.ts';
import { runProgram } from './run-program.ts';

/** Moves a file, a folder or a link itself to the user's trash, or fails and leaves it in place. */
export async function trashItem(os: OsFamily, path: string): Promise<void> {
  if (os !== 'linux') throw new Error(`there is no way to the trash on ${os} yet`);
  const { code, complaints } = await runProgram({
    program: 'gio',
    args: ['trash', '--', resolve(path)],
    // Needs no other program then, nor the user's bus.
    env: { GIO_USE_VFS: 'local' },
  });
  if (code !== 0) throw new Error(complaints.trim() || `gio ended with ${code}`);
}
