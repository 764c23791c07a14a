/** Packs a few small files. The same files always give the same bytes: no time of day is in them. */
import { promisify } from 'node:util';
import { crc32, deflateRaw } from 'node:zlib';
import { littleEndian as fields } from '../../../../shared/node/little-endian.ts';

const pack = promisify(deflateRaw);

/** 2.0, which knows deflated files. */
const VERSION = 20;
const UTF8_NAMES = 0x0800;
const DEFLATED = 8;
/** 1 January 1980, the first day that there is. */
const DATE = 0x0021;

export interface ZipEntry {
  readonly name: string;
  readonly text: string;
}

export async function zipArchive(entries: readonly ZipEntry[]): Promise<Buffer> {
  const files: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, text } of entries) {
    const path = Buffer.from(name);
    const data = Buffer.from(text);
    const packed = await pack(data);
    const about = describe(path, data, packed);
    const file = Buffer.concat([fields([4, 0x04034b50]), about, path, packed]);
    // No comment, disk or attributes, and where the file is.
    const rest = fields([2, 0], [2, 0], [2, 0], [4, 0], [4, offset]);
    directory.push(fields([4, 0x02014b50], [2, VERSION]), about, rest, path);
    files.push(file);
    offset += file.length;
  }
  const listing = Buffer.concat(directory);
  const count = entries.length;
  const end = fields(
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, count],
    [2, count],
    [4, listing.length],
    [4, offset],
    [2, 0],
  );
  return Buffer.concat([...files, listing, end]);
}

/** What a file's own header and the directory say alike. */
function describe(path: Buffer, data: Buffer, packed: Buffer): Buffer {
  return fields(
    [2, VERSION],
    [2, UTF8_NAMES],
    [2, DEFLATED],
    [2, 0],
    [2, DATE],
    [4, crc32(data)],
    [4, packed.length],
    [4, data.length],
    [2, path.length],
    [2, 0],
  );
}
