/**
 * Paths that the user chose in a dialog or dropped on a page may lead anywhere. Inside the roots,
 * though, an agent may have laid a link on the way: there they end where the roots do.
 */

import { readlinkSync } from 'node:fs';
import { lstat, open, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, parse } from 'node:path';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import type { FileAccess } from './file-access.ts';
import { type OpenedFile, openInside, READ_FLAGS } from './guarded-open.ts';
import { heldPath, holdFolder } from './held-folder.ts';
import { isInsideAny } from './paths.ts';

/** Null for what is no file that can be read, or lies outside although the way led through a root. */
export async function openChosen(
  path: string,
  roots: readonly string[],
): Promise<Omit<OpenedFile, 'real'> | null> {
  if (passesThrough(path, roots)) return (await openInside(path, roots)).opened;
  // To open a device can already change something.
  if (!(await stat(path).catch(() => null))?.isFile()) return null;
  const handle = await open(path, READ_FLAGS).catch(() => null);
  return handle && { handle, stat: await handle.stat({ bigint: true }) };
}

/** `write` gets a path on which no link that appears meanwhile leads elsewhere. */
export async function writeChosen(
  access: FileAccess,
  target: string,
  write: (path: string) => Promise<void>,
): Promise<void> {
  const parent = dirname(target);
  if (!passesThrough(parent, await access.roots())) return write(target);
  await using folder = await holdFolder(await access.resolve(parent));
  await write(heldPath({ folder, name: basename(target) }));
}

/** As many links as operating systems follow. */
const LINKS_MAX = 40;

/** Whether any step of the way to a path, with all its links, lies inside the folders. */
export function passesThrough(path: string, folders: readonly string[]): boolean {
  let place = parse(path).root;
  const names = namesOf(path);
  let links = 0;
  while (!isInsideAny(place, folders)) {
    const name = names.shift();
    if (name === undefined) return false;
    const next = join(place, name);
    const target = links < LINKS_MAX ? targetOf(next) : null;
    if (target === null) {
      place = next;
      continue;
    }
    links += 1;
    names.unshift(...namesOf(target));
    if (isAbsolute(target)) place = parse(target).root;
  }
  return true;
}

/** Null for what is no link. */
function targetOf(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}

function namesOf(path: string): string[] {
  const separators = process.platform === 'win32' ? /[\\/]+/ : /\/+/;
  return path
    .slice(parse(path).root.length)
    .split(separators)
    .filter(name => name !== '');
}

/** Writes a file where the user chose. One that it replaces hands on its permissions. */
export async function writeExport(target: string, data: string | Uint8Array): Promise<void> {
  const replaced = await lstat(target).catch(tolerateMissing);
  await writeFileAtomic(target, data, {
    mode: replaced?.isFile() ? replaced.mode & 0o777 : 0o666 & ~process.umask(),
    anonymous: true,
    syncDirectory: false,
  });
}
