/**
 * Many objects in one file, with an index beside it (git's pack format, version 2). Twenty thousand
 * small files would take the disk several times as long.
 */
import { createHash } from 'node:crypto';
import { closeSync, openSync, readFileSync, readSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateSync, inflateSync } from 'node:zlib';
import type { GitObject, ObjectType } from './git-object.ts';

const TYPES: readonly (ObjectType | undefined)[] = [undefined, 'commit', 'tree', 'blob'];
const ID_BYTES = 20;
const HEADER_MAX = 16;
const INDEX_MAGIC = Buffer.from([0xff, 0x74, 0x4f, 0x63, 0, 0, 0, 2]);
const FANOUT = 256;
const PIECE_BYTES = 16 * 1024;

export interface PackFiles {
  /** What names the two files. */
  readonly name: string;
  readonly pack: Uint8Array;
  readonly index: Uint8Array;
}

/** The objects by their ids. */
export function packed(objects: ReadonlyMap<string, GitObject>): PackFiles {
  const header = Buffer.alloc(12);
  header.write('PACK');
  header.writeUInt32BE(2, 4);
  header.writeUInt32BE(objects.size, 8);
  const pack: Uint8Array[] = [header];
  const digest = createHash('sha1').update(header);
  const entries: IndexEntry[] = [];
  let offset = header.length;
  for (const [id, object] of objects) {
    const bytes = Buffer.concat([entryHeader(object), deflated(object.data)]);
    entries.push({ id: Buffer.from(id, 'hex'), crc: crc32(bytes), offset });
    digest.update(bytes);
    pack.push(bytes);
    offset += bytes.length;
  }
  const checksum = digest.digest();
  pack.push(checksum);
  return {
    name: `pack-${checksum.toString('hex')}`,
    pack: Buffer.concat(pack),
    index: indexOf(entries, checksum),
  };
}

/**
 * Pictures, archives and the like can't be made smaller, and trying to takes ten times as long as
 * writing them. A piece from the middle tells.
 */
function deflated(data: Uint8Array): Uint8Array {
  const middle = data.length >>> 1;
  const piece = data.subarray(middle, middle + PIECE_BYTES);
  const isDense = data.length > 8 * PIECE_BYTES && deflateSync(piece).length > 0.95 * piece.length;
  return deflateSync(data, isDense ? { level: 0 } : {});
}

interface IndexEntry {
  readonly id: Buffer;
  readonly crc: number;
  readonly offset: number;
}

/** The type and the size: four bits of it in the first byte, seven in each that follows. */
function entryHeader({ type, data }: GitObject): Uint8Array {
  const bytes: number[] = [];
  let rest = Math.floor(data.length / 16);
  let byte = (TYPES.indexOf(type) << 4) | (data.length & 15);
  while (rest > 0) {
    bytes.push(byte | 0x80);
    byte = rest & 0x7f;
    rest = Math.floor(rest / 128);
  }
  return Uint8Array.from([...bytes, byte]);
}

function indexOf(entries: readonly IndexEntry[], packChecksum: Buffer): Uint8Array {
  const sorted = entries.toSorted((a, b) => Buffer.compare(a.id, b.id));
  const fanout = Buffer.alloc(FANOUT * 4);
  const counts = new Uint32Array(FANOUT);
  for (const { id } of sorted) counts[id[0] ?? 0] = (counts[id[0] ?? 0] ?? 0) + 1;
  let total = 0;
  for (const [first, count] of counts.entries()) {
    total += count;
    fanout.writeUInt32BE(total, first * 4);
  }
  const numbers = Buffer.alloc(sorted.length * 8);
  for (const [place, { crc, offset }] of sorted.entries()) {
    numbers.writeUInt32BE(crc, place * 4);
    numbers.writeUInt32BE(offset, (sorted.length + place) * 4);
  }
  const content = [INDEX_MAGIC, fanout, ...sorted.map(({ id }) => id), numbers, packChecksum];
  const index = Buffer.concat(content);
  return Buffer.concat([index, createHash('sha1').update(index).digest()]);
}

/** A pack that lies on the disk. */
export class Pack {
  readonly #file: string;
  readonly #index: Buffer;
  readonly #count: number;

  constructor(folder: string, name: string) {
    this.#file = join(folder, `${name}.pack`);
    this.#index = readFileSync(join(folder, `${name}.idx`));
    this.#count = this.#upTo(FANOUT - 1);
  }

  has(id: Buffer): boolean {
    return this.#offsetOf(id) !== null;
  }

  read(id: Buffer): GitObject | null {
    const offset = this.#offsetOf(id);
    if (offset === null) return null;
    const file = openSync(this.#file, 'r');
    try {
      return readEntry(file, offset);
    } finally {
      closeSync(file);
    }
  }

  #offsetOf(id: Buffer): number | null {
    const first = id[0] ?? 0;
    const ids = INDEX_MAGIC.length + FANOUT * 4;
    let low = first === 0 ? 0 : this.#upTo(first - 1);
    let high = this.#upTo(first);
    while (low < high) {
      const middle = (low + high) >>> 1;
      const at = ids + middle * ID_BYTES;
      const order = this.#index.compare(id, 0, ID_BYTES, at, at + ID_BYTES);
      if (order === 0) {
        const offsets = ids + this.#count * (ID_BYTES + 4);
        return this.#index.readUInt32BE(offsets + middle * 4);
      }
      if (order < 0) low = middle + 1;
      else high = middle;
    }
    return null;
  }

  /** How many ids begin with this byte or a lower one. */
  #upTo(first: number): number {
    return this.#index.readUInt32BE(INDEX_MAGIC.length + first * 4);
  }
}

function readEntry(file: number, offset: number): GitObject {
  const header = Buffer.alloc(HEADER_MAX);
  readSync(file, header, 0, HEADER_MAX, offset);
  let length = 1;
  let size = (header[0] ?? 0) & 15;
  for (let unit = 16; (header[length - 1] ?? 0) & 0x80; unit *= 128, length += 1) {
    size += ((header[length] ?? 0) & 0x7f) * unit;
  }
  const type = TYPES[((header[0] ?? 0) >> 4) & 7];
  if (!type) throw new Error('snapshot-object-unreadable');
  // What can't be compressed grows a little. Nobody minds what follows the end.
  const body = Buffer.alloc(size + Math.ceil(size / 256) + 1024);
  const filled = readSync(file, body, 0, body.length, offset + length);
  return { type, data: inflateSync(body.subarray(0, filled)) };
}
