/**
 * Opens files so that neither a link nor a swap leads outside the allowed folders: the file is
 * opened first, and every test is made on what was opened.
 */
import { type BigIntStats, constants } from 'node:fs';
import { type FileHandle, open, realpath, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { webBody } from '../../../shared/node/http-bodies.ts';
import { FileAccessError } from './file-access.ts';
import { isSameFile, standsAt } from './file-identity.ts';
import { openedPlace } from './held-folder.ts';
import { canonicalPath, isInsideAny } from './paths.ts';

type OpenRefusal = 'unopened' | 'not-regular' | 'too-large' | 'outside' | 'replaced';

export interface OpenedFile {
  /** The caller closes it. */
  readonly handle: FileHandle;
  readonly stat: BigIntStats;
  readonly real: string;
}

export type GuardedOpen =
  | { readonly opened: OpenedFile; readonly refused: null }
  | { readonly opened: null; readonly refused: OpenRefusal };

/** Without waiting: a named pipe would otherwise hang until somebody writes into it. */
export const READ_FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** What the system answers for a socket or a device that nobody can open like a file. */
const NEVER_A_FILE: readonly unknown[] = ['ENXIO', 'EOPNOTSUPP'];

/** The roots are real paths, as `FileAccess.roots` gives them. */
export async function openInside(
  file: string,
  roots: readonly string[],
  maxBytes?: number,
  flags = READ_FLAGS,
): Promise<GuardedOpen> {
  let handle: FileHandle;
  try {
    handle = await open(file, flags);
  } catch (error) {
    return refusal(NEVER_A_FILE.includes(codeOf(error)) ? 'not-regular' : 'unopened');
  }
  try {
    const checked = await checkOpened(handle, file, roots, maxBytes);
    if (typeof checked !== 'string') return { opened: checked, refused: null };
    await handle.close().catch(() => {});
    return refusal(checked);
  } catch (error) {
    await handle.close().catch(() => {});
    throw error;
  }
}

async function checkOpened(
  handle: FileHandle,
  file: string,
  roots: readonly string[],
  maxBytes: number | undefined,
): Promise<OpenedFile | OpenRefusal> {
  const opened = await handle.stat({ bigint: true });
  if (!opened.isFile()) return 'not-regular';
  if (maxBytes !== undefined && opened.size > maxBytes) return 'too-large';
  const real = await realpath(file).catch(() => null);
  if (real === null || !isInsideAny(real, roots)) return 'outside';
  if (!(await standsAt(real, opened))) return 'replaced';
  // A folder swapped back and forth shows its right face to both looks at the path.
  if (!isInsideAny(await openedPlace(handle, real), roots)) return 'outside';
  return { handle, stat: opened, real };
}

/** Null when the file no longer has the size that its status gave. */
export async function readSizedFile(
  file: FileHandle,
  size: number | bigint,
): Promise<Buffer | null> {
  const expected = Number(size);
  if (!Number.isSafeInteger(expected) || expected < 0) throw new Error('invalid-file-read-size');
  const bytes = await readStart(file, expected + 1);
  return bytes.length === expected ? bytes : null;
}

/** The most that one read can be asked for. */
const READ_AT_ONCE = 2 ** 30;

/** The first bytes of a file: as many as asked, or all that there are. */
export async function readStart(file: FileHandle, length: number): Promise<Buffer> {
  const room = Buffer.allocUnsafeSlow(length);
  let filled = 0;
  while (filled < length) {
    const wanted = Math.min(length - filled, READ_AT_ONCE);
    const { bytesRead } = await file.read(room, filled, wanted, filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return room.subarray(0, filled);
}

/** Null when the file is refused or changes its size meanwhile. */
export async function readInside(
  file: string,
  roots: readonly string[],
  maxBytes?: number,
): Promise<Buffer | null> {
  const { opened } = await openInside(file, roots, maxBytes);
  if (!opened) return null;
  await using handle = opened.handle;
  return await readSizedFile(handle, opened.stat.size);
}

/** Only the source is guarded; the target may lie anywhere. */
export async function copyInside(
  source: string,
  target: string,
  roots: readonly string[],
): Promise<void> {
  const { opened } = await openInside(source, roots);
  if (!opened) throw new FileAccessError();
  await using handle = opened.handle;
  const present = await stat(target, { bigint: true }).catch(tolerateMissing);
  if (present && isSameFile(present, opened.stat)) return;
  const size = Number(opened.stat.size);
  if (!Number.isSafeInteger(size)) throw new FileAccessError('file is too large to copy');
  await writeFileAtomic(target, contentOf(handle, size), {
    anonymous: true,
    syncDirectory: false,
    mode: Number(opened.stat.mode) & 0o777 & ~process.umask(),
  });
}

const COPY_CHUNK = 1024 * 1024;

/** The first bytes of a file, or a failure when it has fewer. Every chunk uses the room of the last one. */
export async function* contentOf(file: FileHandle, size: number): AsyncGenerator<Uint8Array> {
  const room = Buffer.allocUnsafeSlow(Math.min(size, COPY_CHUNK));
  for (let position = 0; position < size; ) {
    const wanted = Math.min(room.length, size - position);
    const { bytesRead } = await file.read(room, 0, wanted, position);
    if (bytesRead === 0) throw new Error('source changed while copying');
    yield room.subarray(0, bytesRead);
    position += bytesRead;
  }
}

/** Answers with the file, or with 403. Without roots only the file's own folder is allowed. */
export async function streamChecked(
  file: string,
  type: string,
  headers: Readonly<Record<string, string>> = {},
  roots: readonly string[] = [canonicalPath(dirname(file))],
): Promise<Response> {
  const { opened } = await openInside(file, roots).catch(() => refusal('unopened'));
  if (!opened) return forbidden();
  return new Response(webBody(opened.handle.createReadStream({ start: 0 })), {
    headers: { 'Content-Type': type, ...headers },
  });
}

export function forbidden(): Response {
  return new Response('forbidden', { status: 403 });
}

function refusal(refused: OpenRefusal): GuardedOpen {
  return { opened: null, refused };
}
