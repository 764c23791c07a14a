/** Hands files and folders to the programs that the user's desktop has for them. */
import { lstat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { messageOf } from '../../shared/unknown-values.ts';
import type { OsFamily } from '../shell.ts';
import { openerCall } from './open-external.ts';
import { type ProgramCall, runOnItsOwn, runProgram } from './run-program.ts';

/** The code with which the Linux opener says that it knows no program for a file. */
const LINUX_HAS_NO_PROGRAM = 3;

/** The failure's text; empty when the system has opened it. */
export async function openPath(os: OsFamily, path: string): Promise<string> {
  const call = openerCall(os, resolve(path));
  try {
    await lstat(path);
    const code = await runOnItsOwn(call);
    if (code === 0) return '';
    return os === 'linux' && code === LINUX_HAS_NO_PROGRAM
      ? 'no program is set for this kind of file'
      : `the system could not open it (${call.program}: ${code})`;
  } catch (error) {
    return messageOf(error);
  }
}

/** Where no file manager can show the item itself, its folder opens. */
export async function showItemInFolder(os: OsFamily, path: string): Promise<void> {
  const item = resolve(path);
  await lstat(item);
  if (os === 'linux' && (await succeeds(showCall(item)))) return;
  const failure = await openPath(os, dirname(item));
  if (failure) throw new Error(`the folder of ${item} cannot be shown: ${failure}`);
}

/** Asks whichever file manager answers on the user's bus. */
function showCall(item: string): ProgramCall {
  // Every other sign that would end the text is encoded in the address already.
  const address = pathToFileURL(item).href.replaceAll("'", '%27');
  return {
    program: 'gdbus',
    args: [
      'call',
      '--session',
      '--timeout=10',
      '--dest=org.freedesktop.FileManager1',
      '--object-path=/org/freedesktop/FileManager1',
      '--method=org.freedesktop.FileManager1.ShowItems',
      `['${address}']`,
      "''",
    ],
  };
}

async function succeeds(call: ProgramCall): Promise<boolean> {
  try {
    return (await runProgram(call)).code === 0;
  } catch {
    return false;
  }
}
