/** A picture as an X server gives it, on its way to the agent. */
import { promisify } from 'node:util';
import { crc32, deflate } from 'node:zlib';
import type { ScreenRect } from '../host-backend.ts';

export interface Picture {
  readonly width: number;
  readonly height: number;
  /** Blue, green, red and a byte without meaning for each pixel, from the upper left. */
  readonly pixels: Buffer;
}

const BYTES = 4;
const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
const [BITS, RGB] = [8, 2];

/** The rectangles count from the picture's corner and may reach beyond it. */
export function blacken({ width, height, pixels }: Picture, areas: readonly ScreenRect[]): void {
  for (const area of areas) {
    const left = Math.max(0, area.x);
    const right = Math.min(width, area.x + area.width);
    const bottom = Math.min(height, area.y + area.height);
    if (right <= left) continue;
    for (let y = Math.max(0, area.y); y < bottom; y += 1) {
      pixels.fill(0, (y * width + left) * BYTES, (y * width + right) * BYTES);
    }
  }
}

/** Until no side is longer than the limit. Each pixel is the mean of those that it stands for. */
export function shrink(picture: Picture, longestSide: number): Picture {
  const scale = longestSide / Math.max(picture.width, picture.height);
  if (scale >= 1) return picture;
  const width = Math.max(1, Math.round(picture.width * scale));
  const height = Math.max(1, Math.round(picture.height * scale));
  const [columns, rows] = [sharesOf(picture.width, width), sharesOf(picture.height, height)];
  const pixels = Buffer.alloc(width * height * BYTES);
  const [from, to] = [wholePixels(picture.pixels), wholePixels(pixels)];
  const line = new Uint32Array(picture.width);
  for (let y = 0; y < height; y += 1) {
    // First the lines become one, then its pixels.
    const first = (rows.firsts[y] as number) * picture.width;
    for (let x = 0; x < line.length; x += 1) {
      line[x] = mean(from, first + x, picture.width, rows, y);
    }
    for (let x = 0; x < width; x += 1) {
      to[y * width + x] = mean(line, columns.firsts[x] as number, 1, columns, x);
    }
  }
  return { width, height, pixels };
}

function wholePixels({ buffer, byteOffset, length }: Buffer): Uint32Array {
  return new Uint32Array(buffer, byteOffset, length / BYTES);
}

/** Which pixels of a line become one, and how much each counts. */
interface Shares {
  readonly firsts: Uint32Array;
  /** Where the weights of a pixel begin; those of the last one end with the list. */
  readonly starts: Uint32Array;
  /** Of one pixel they add up to 256. */
  readonly weights: Uint32Array;
}

function sharesOf(from: number, to: number): Shares {
  const size = from / to;
  const [firsts, starts, weights]: [number[], number[], number[]] = [[], [], []];
  for (let index = 0; index < to; index += 1) {
    const first = Math.floor(index * size);
    firsts.push(first);
    starts.push(weights.length);
    let given = 0;
    for (let at = first; given < WHOLE && at < from; at += 1) {
      const upTo = Math.round(
        ((Math.min(at + 1, (index + 1) * size) - index * size) / size) * WHOLE,
      );
      weights.push(upTo - given);
      given = upTo;
    }
  }
  starts.push(weights.length);
  return {
    firsts: Uint32Array.from(firsts),
    starts: Uint32Array.from(starts),
    weights: Uint32Array.from(weights),
  };
}

const WHOLE = 256;
const RED_BLUE = 0xff00ff;
const HALF_RED_BLUE = 0x800080;
const HALF = 0x80;

/** Red and blue are reckoned with at once: each has room for its result beside the other. */
function mean(
  pixels: Uint32Array,
  first: number,
  step: number,
  { starts, weights }: Shares,
  index: number,
): number {
  const end = starts[index + 1] as number;
  let [redBlue, green, at] = [HALF_RED_BLUE, HALF, first];
  for (let share = starts[index] as number; share < end; share += 1) {
    const pixel = pixels[at] as number;
    const weight = weights[share] as number;
    redBlue = (redBlue + Math.imul(pixel & RED_BLUE, weight)) | 0;
    green += ((pixel >>> 8) & 0xff) * weight;
    at += step;
  }
  return ((redBlue >>> 8) & RED_BLUE) | (green & 0xff00);
}

export async function encodePng({ width, height, pixels }: Picture): Promise<Buffer> {
  const lines = Buffer.allocUnsafe((width * 3 + 1) * height);
  let [from, to] = [0, 0];
  for (let y = 0; y < height; y += 1) {
    lines[to++] = 0;
    for (let x = 0; x < width; x += 1) {
      lines[to] = pixels[from + 2] as number;
      lines[to + 1] = pixels[from + 1] as number;
      lines[to + 2] = pixels[from] as number;
      to += 3;
      from += BYTES;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([BITS, RGB], 8);
  const data = await promisify(deflate)(lines, { level: 3 });
  return Buffer.concat([
    PNG,
    chunk('IHDR', header),
    chunk('IDAT', data),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}
