/** Packs a folder into a ZIP file, however large its files are: they only pass through. */
import { constants } from 'node:fs';
import { type FileHandle, open, readdir, realpath, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { crc32, createDeflateRaw } from 'node:zlib';
import { littleEndian } from '../../../shared/node/little-endian.ts';
import { type OpenedFile, openInside, READ_FLAGS } from '../files/guarded-open.ts';

/** The largest number that the format holds without its 64-bit extension. */
const ZIP32_MAX = 0xffff_ffff;
const ENTRIES_MAX = 0xffff;

const FILE = 0x04034b50;
const SIZES = 0x08074b50;
const LISTED_FILE = 0x02014b50;
const END = 0x06054b50;
const VERSION = 20;
const UNIX_CREATOR = 0x0314;
/** Names are UTF-8, and sizes follow the data. */
const FLAGS = 0x0808;
const DEFLATED = 8;
const EXECUTABLE = 0o100755;
const PLAIN = 0o100644;
const ANY_EXECUTE = 0o111n;

interface ListedFile {
  readonly path: string;
  /** Its path inside the archive. */
  readonly name: string;
}

/** What is written of each file at the archive's end. */
interface Entry {
  readonly name: Buffer;
  readonly time: number;
  readonly date: number;
  readonly mode: number;
  readonly offset: number;
  readonly sums: readonly (readonly [4, number])[];
}

/** The regular files of a folder. Links are never followed. */
async function filesOf(
  folder: string,
  prefix = '',
  remaining = ENTRIES_MAX,
): Promise<readonly ListedFile[]> {
  const found: ListedFile[] = [];
  const children = await readdir(folder, { withFileTypes: true });
  for (const child of children.toSorted((a, b) => a.name.localeCompare(b.name))) {
    const path = join(folder, child.name);
    const name = prefix + child.name;
    if (child.isFile()) found.push({ path, name });
    if (child.isDirectory()) {
      for (const file of await filesOf(path, `${name}/`, remaining - found.length)) {
        found.push(file);
      }
    }
    if (found.length > remaining) throw tooLarge();
  }
  return found;
}

/** The target must not exist yet, and doesn't after a failure. */
export async function zipFolder(folder: string, target: string): Promise<void> {
  const root = await realpath(folder);
  const files = await filesOf(root);
  const handle = await open(target, 'wx');
  try {
    const archive = new ArchiveFile(handle);
    for (const file of files) await archive.add(file, root);
    await archive.finish();
    await handle.close();
  } catch (error) {
    await handle.close().catch(() => {});
    await rm(target, { force: true }).catch(() => {});
    throw error;
  }
}

class ArchiveFile {
  readonly #file: FileHandle;
  readonly #entries: Entry[] = [];
  #offset = 0;

  constructor(file: FileHandle) {
    this.#file = file;
  }

  async add({ path, name }: ListedFile, root: string): Promise<void> {
    const flags = READ_FLAGS | (constants.O_NOFOLLOW ?? 0);
    const { opened, refused } = await openInside(path, [root], ZIP32_MAX, flags);
    if (!opened) throw refused === 'too-large' ? tooLarge() : changed();
    try {
      await this.#addOpened(opened, Buffer.from(name));
    } finally {
      await opened.handle.close().catch(() => {});
    }
  }

  async finish(): Promise<void> {
    const start = this.#offset;
    for (const { name, time, date, mode, offset, sums } of this.#entries) {
      await this.#write(
        littleEndian(
          [4, LISTED_FILE],
          [2, UNIX_CREATOR],
          [2, VERSION],
          [2, FLAGS],
          [2, DEFLATED],
          [2, time],
          [2, date],
          ...sums,
          [2, name.length],
          // No extra field, comment, disk or attributes of other systems.
          [4, 0],
          [4, 0],
          [2, 0],
          [2, mode],
          [4, offset],
        ),
      );
      await this.#write(name);
    }
    const count = this.#entries.length;
    await this.#write(
      littleEndian(
        [4, END],
        [4, 0],
        [2, count],
        [2, count],
        [4, this.#offset - start],
        [4, start],
        [2, 0],
      ),
    );
  }

  async #addOpened({ handle, stat }: OpenedFile, name: Buffer): Promise<void> {
    if (name.length > ENTRIES_MAX) throw tooLarge();
    const offset = this.#offset;
    const [time, date] = dosTime(stat.mtime);
    await this.#write(
      littleEndian(
        [4, FILE],
        [2, VERSION],
        [2, FLAGS],
        [2, DEFLATED],
        [2, time],
        [2, date],
        [4, 0],
        [4, 0],
        [4, 0],
        [2, name.length],
        [2, 0],
      ),
    );
    await this.#write(name);
    const { sum, size, packed } = await this.#pack(
      handle.createReadStream({ autoClose: false, start: 0 }),
    );
    const now = await handle.stat({ bigint: true });
    if (BigInt(size) !== stat.size || now.size !== stat.size || now.mtimeNs !== stat.mtimeNs) {
      throw changed();
    }
    const sums = [[4, sum] as const, [4, packed] as const, [4, size] as const];
    await this.#write(littleEndian([4, SIZES], ...sums));
    const mode = stat.mode & ANY_EXECUTE ? EXECUTABLE : PLAIN;
    this.#entries.push({ name, time, date, mode, offset, sums });
  }

  async #pack(content: Readable) {
    let sum = 0;
    let size = 0;
    const start = this.#offset;
    await pipeline(
      content,
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          size += chunk.length;
          if (size > ZIP32_MAX) throw tooLarge();
          sum = crc32(chunk, sum);
          yield chunk;
        }
      },
      createDeflateRaw(),
      async (chunks: AsyncIterable<Buffer>) => {
        for await (const chunk of chunks) await this.#write(chunk);
      },
    );
    return { sum, size, packed: this.#offset - start };
  }

  async #write(bytes: Buffer): Promise<void> {
    if (this.#offset + bytes.length > ZIP32_MAX) throw tooLarge();
    for (let written = 0; written < bytes.length; ) {
      const { bytesWritten } = await this.#file.write(bytes, written);
      if (bytesWritten === 0) throw new Error('project-archive-write-failed');
      written += bytesWritten;
    }
    this.#offset += bytes.length;
  }
}

/** Local time, in steps of two seconds, from 1980 on. */
function dosTime(moment: Date): readonly [time: number, date: number] {
  const year = Math.min(Math.max(moment.getFullYear(), 1980), 2107);
  const time =
    moment.getHours() * 2048 + moment.getMinutes() * 32 + Math.floor(moment.getSeconds() / 2);
  return [time, (year - 1980) * 512 + (moment.getMonth() + 1) * 32 + moment.getDate()];
}

function tooLarge(): Error {
  return new Error('project-archive-too-large');
}

function changed(): Error {
  return new Error('project-archive-file-changed');
}
