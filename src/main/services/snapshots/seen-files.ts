/**
 * What the last snapshot of a folder has read, so that the next one reads only what has changed. It
 * is a help and no record: without it everything is read again.
 */
import { createHash } from 'node:crypto';
import { readFileSync, renameSync, rmSync, type Stats, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const FILE_NAME = 'seen-files';
/** A file that changes twice within one tick of the clock looks unchanged. */
const SETTLED_MS = 3000;

/** What changes with a file: its size, its mode, its place on the disk and its times. */
const NUMBERS = 5;
const NUMBER_BYTES = 8;
const ID_BYTES = 20;
const CHECKSUM_BYTES = 20;
/** How many files there are, and whether the folder's own ignore rules held for them. */
const HEADER_BYTES = 2 * NUMBER_BYTES;

/** Reading a few files again is quicker than writing down what was seen of all. */
const READ_AGAIN_MAX = 200;

export class SeenFiles {
  readonly ignoring: boolean;
  readonly names: readonly string[];
  readonly numbers: Float64Array;
  /** One after the other. */
  readonly #ids: string;
  /** Files come in the same order again, unless there are others. */
  #next = 0;
  #places: ReadonlyMap<string, number> | undefined;

  private constructor(content: Buffer) {
    const [count = 0, ignoring] = new Float64Array(content.buffer, content.byteOffset, 2);
    const ids = HEADER_BYTES + count * NUMBERS * NUMBER_BYTES;
    const names = ids + count * ID_BYTES;
    const numbers = content.byteOffset + HEADER_BYTES;
    this.ignoring = ignoring === 1;
    this.numbers = new Float64Array(content.buffer, numbers, count * NUMBERS);
    this.#ids = content.toString('hex', ids, names);
    this.names = content.toString('utf8', names).split('\0');
  }

  /** Null when there is nothing, or not what was written. */
  static read(gitdir: string): SeenFiles | null {
    if (last?.gitdir !== gitdir) last = { gitdir, seen: SeenFiles.#readFile(gitdir) };
    const { seen } = last;
    if (seen) seen.#next = 0;
    return seen;
  }

  static #readFile(gitdir: string): SeenFiles | null {
    try {
      const file = readFileSync(join(gitdir, FILE_NAME));
      const content = file.subarray(0, -CHECKSUM_BYTES);
      const isWhole = checksum(content).equals(file.subarray(-CHECKSUM_BYTES));
      return isWhole ? new SeenFiles(content) : null;
    } catch {
      return null;
    }
  }

  static forget(gitdir: string): void {
    last = null;
    rmSync(join(gitdir, FILE_NAME), { force: true });
  }

  /** Where the file stands in the list; -1 when it was touched since, as far as its numbers tell. */
  placeOf(file: string, stats: Stats): number {
    const place = this.names[this.#next] === file ? this.#next : this.#find(file);
    if (place === undefined) return -1;
    this.#next = place + 1;
    const { numbers } = this;
    const at = place * NUMBERS;
    const isSame =
      numbers[at] === stats.size &&
      numbers[at + 1] === stats.mode &&
      numbers[at + 2] === stats.ino &&
      numbers[at + 3] === stats.mtimeMs &&
      numbers[at + 4] === stats.ctimeMs;
    return isSame ? place : -1;
  }

  idAt(place: number): string {
    return this.#ids.slice(place * 2 * ID_BYTES, (place + 1) * 2 * ID_BYTES);
  }

  #find(file: string): number | undefined {
    this.#places ??= new Map(this.names.map((name, place) => [name, place]));
    return this.#places.get(file);
  }
}

/** A chat's requests mostly follow one another; nobody else writes these files. */
let last: { readonly gitdir: string; readonly seen: SeenFiles | null } | null = null;

/** Collects what is being read. */
export class FilesBeingSeen {
  readonly #earlier: SeenFiles | null;
  readonly #settledBefore = Date.now() - SETTLED_MS;
  /** Places in the earlier list. */
  readonly #known: number[] = [];
  readonly #read: { readonly file: string; readonly id: string; readonly stats: Stats }[] = [];
  #readCount = 0;

  constructor(earlier: SeenFiles | null) {
    this.#earlier = earlier;
  }

  addKnown(place: number): void {
    this.#known.push(place);
  }

  add(file: string, id: string, stats: Stats): void {
    this.#readCount += 1;
    const isSettled = Math.max(stats.mtimeMs, stats.ctimeMs) < this.#settledBefore;
    if (isSettled) this.#read.push({ file, id, stats });
  }

  write(gitdir: string, ignoring: boolean): void {
    const earlier = this.#earlier;
    if (earlier && this.#readCount <= READ_AGAIN_MAX) return;
    const known = earlier ? this.#known : [];
    const count = known.length + this.#read.length;
    const numbers = new Float64Array(2 + count * NUMBERS);
    numbers.set([count, Number(ignoring)]);
    const names: string[] = [];
    const ids: string[] = [];
    let end = 2;
    for (const place of known) {
      const first = place * NUMBERS;
      numbers.set(earlier?.numbers.subarray(first, first + NUMBERS) ?? [], end);
      names.push(earlier?.names[place] ?? '');
      ids.push(earlier?.idAt(place) ?? '');
      end += NUMBERS;
    }
    for (const { file, id, stats } of this.#read) {
      numbers.set([stats.size, stats.mode, stats.ino, stats.mtimeMs, stats.ctimeMs], end);
      names.push(file);
      ids.push(id);
      end += NUMBERS;
    }
    const content = Buffer.concat([
      Buffer.from(numbers.buffer),
      Buffer.from(ids.join(''), 'hex'),
      Buffer.from(names.join('\0')),
    ]);
    const place = join(gitdir, FILE_NAME);
    // It needn't reach the disk: the checksum tells.
    writeFileSync(`${place}.new`, Buffer.concat([content, checksum(content)]), { mode: 0o600 });
    renameSync(`${place}.new`, place);
    last = null;
  }
}

function checksum(content: Uint8Array): Buffer {
  return createHash('sha1').update(content).digest();
}
