/** The container of compressed calls: packets in pages, each with its own checksum (RFC 3533). */

const HEADER_BYTES = 27;
const MAGIC = 'OggS';
const CRC_AT = 22;
const POLYNOMIAL = 0x04c1_1db7;
/** A packet ends with the first piece that is shorter. */
const PIECE = 255;
const PIECES_MAX = 255;

export const FIRST_PAGE = 0x02;
export const LAST_PAGE = 0x04;

export interface OggPage {
  readonly packets: readonly Uint8Array[];
  /** How far the stream has come at the end of this page. */
  readonly granule: number;
  readonly serial: number;
  readonly sequence: number;
  readonly flags: number;
}

export interface OggPacket {
  readonly data: Uint8Array;
  /** That of the page on which it ends. */
  readonly granule: number;
  /** Nothing follows in its stream. */
  readonly isLast: boolean;
}

export function oggPage({ packets, granule, serial, sequence, flags }: OggPage): Uint8Array {
  const pieces = packets.flatMap(({ length }) => [
    ...new Array<number>(Math.floor(length / PIECE)).fill(PIECE),
    length % PIECE,
  ]);
  if (pieces.length > PIECES_MAX) throw new Error('ogg-page');
  const header = Buffer.alloc(HEADER_BYTES + pieces.length);
  header.write(MAGIC, 'latin1');
  header[5] = flags;
  header.writeBigInt64LE(BigInt(granule), 6);
  header.writeUInt32LE(serial, 14);
  header.writeUInt32LE(sequence, 18);
  header[26] = pieces.length;
  header.set(pieces, HEADER_BYTES);
  const page = Buffer.concat([header, ...packets]);
  page.writeUInt32LE(checksum(page), CRC_AT);
  return page;
}

/** Fails with "ogg-invalid" at the first page that isn't as it was written. */
export function* oggPackets(file: Buffer): Generator<OggPacket> {
  let begun: Uint8Array[] = [];
  for (let at = 0; at + HEADER_BYTES <= file.length; ) {
    const pieces = file.subarray(at + HEADER_BYTES, at + HEADER_BYTES + (file[at + 26] ?? 0));
    const body = at + HEADER_BYTES + pieces.length;
    const end = pieces.reduce((sum, piece) => sum + piece, body);
    if (file.toString('latin1', at, at + 4) !== MAGIC || end > file.length) invalid();
    const page = file.subarray(at, end);
    if (checksum(page) !== page.readUInt32LE(CRC_AT)) invalid();
    const granule = Number(page.readBigInt64LE(6));
    const endsStream = ((page[5] ?? 0) & LAST_PAGE) !== 0;
    const lastEnd = pieces.findLastIndex(piece => piece < PIECE);
    let from = body;
    for (const [index, piece] of pieces.entries()) {
      begun.push(file.subarray(from, from + piece));
      from += piece;
      if (piece === PIECE) continue;
      yield { data: Buffer.concat(begun), granule, isLast: endsStream && index === lastEnd };
      begun = [];
    }
    at = end;
  }
}

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte << 24;
  for (let bit = 0; bit < 8; bit += 1) crc = (crc << 1) ^ (crc < 0 ? POLYNOMIAL : 0);
  return crc >>> 0;
});

/** Of a page whose own checksum counts as zero. */
function checksum(page: Uint8Array): number {
  let crc = 0;
  for (let at = 0; at < page.length; at += 1) {
    const byte = at >= CRC_AT && at < CRC_AT + 4 ? 0 : (page[at] ?? 0);
    crc = (crc << 8) ^ (CRC_TABLE[(crc >>> 24) ^ byte] ?? 0);
  }
  return crc >>> 0;
}

function invalid(): never {
  throw new Error('ogg-invalid');
}
