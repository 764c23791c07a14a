import { lstat, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { OsFamily } from '../shell.ts';
import { moveToHomeTrash } from './home-trash.ts';
import { askSystem } from './native/native-script.ts';
import { runProgram } from './run-program.ts';

/** Moves a file, a folder or a link itself to the user's trash, or fails and leaves it in place. */
export async function trashItem(os: OsFamily, path: string): Promise<void> {
  if (os !== 'linux') {
    await askSystem(os, 'trash', { path });
    return;
  }
  if (await moveToHomeTrash(path)) return;
  const item = await lstat(path, { bigint: true });
  const place = join(await realpath(dirname(path)), basename(path));
  const { code, complaints } = await runProgram({
    program: 'gio',
    args: ['trash', '--', place],
    // Needs no other program then, nor the user's bus.
    env: { GIO_USE_VFS: 'local' },
  });
  if (code !== 0) throw new Error(complaints.trim() || `gio ended with ${code}`);
  // The program went by the name of the folder, which may lead elsewhere by now.
  const left = await lstat(path, { bigint: true }).catch(() => null);
  if (left?.ino === item.ino) throw new Error(`another item than ${place} went to the trash`);
}
