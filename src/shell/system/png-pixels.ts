/** Reads the pixels of our own icons: PNG files with eight bits a colour, transparency, no interlacing. */
import { inflateSync } from 'node:zlib';

export interface Pixels {
  readonly width: number;
  readonly height: number;
  /** Alpha, red, green and blue of each pixel, from the upper left. */
  readonly argb: Buffer;
}

const FIRST_CHUNK = 8;
const RGBA = 6;
const BYTES = 4;

export function pixelsOf(png: Buffer): Pixels {
  const data: Buffer[] = [];
  let [width, height] = [0, 0];
  for (let at = FIRST_CHUNK; at < png.length; ) {
    const length = png.readUInt32BE(at);
    const type = png.toString('latin1', at + 4, at + 8);
    const content = png.subarray(at + 8, at + 8 + length);
    if (type === 'IHDR') {
      [width, height] = [content.readUInt32BE(0), content.readUInt32BE(4)];
      if (content[8] !== 8 || content[9] !== RGBA || content[12])
        throw new Error('no icon of ours');
    }
    if (type === 'IDAT') data.push(content);
    at += length + 12;
  }
  return { width, height, argb: unfiltered(inflateSync(Buffer.concat(data)), width, height) };
}

/** Every line tells first by which of its neighbours its bytes were lessened. */
function unfiltered(lines: Buffer, width: number, height: number): Buffer {
  const stride = width * BYTES;
  const rgba = Buffer.alloc(stride * height);
  for (let y = 0; y < height; y++) {
    const filter = lines[y * (stride + 1)] ?? 0;
    for (let x = 0; x < stride; x++) {
      const at = y * stride + x;
      const left = x < BYTES ? 0 : (rgba[at - BYTES] ?? 0);
      const up = y === 0 ? 0 : (rgba[at - stride] ?? 0);
      const corner = x < BYTES || y === 0 ? 0 : (rgba[at - stride - BYTES] ?? 0);
      const guess = [0, left, up, (left + up) >> 1, nearest(left, up, corner)][filter] ?? 0;
      rgba[at] = (lines[at + y + 1] ?? 0) + guess;
    }
  }
  for (let at = 0; at < rgba.length; at += BYTES) {
    rgba.writeUInt32BE(((rgba.readUInt32BE(at) >>> 8) | ((rgba[at + 3] ?? 0) << 24)) >>> 0, at);
  }
  return rgba;
}

function nearest(left: number, up: number, corner: number): number {
  const guess = left + up - corner;
  const [byLeft, byUp] = [Math.abs(guess - left), Math.abs(guess - up)];
  const byCorner = Math.abs(guess - corner);
  if (byLeft <= byUp && byLeft <= byCorner) return left;
  return byUp <= byCorner ? up : corner;
}
