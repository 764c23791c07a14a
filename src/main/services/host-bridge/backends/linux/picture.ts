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
  const pixels = Buffer.allocUnsafe(width * height * BYTES);
  const line = new Float32Array(picture.width * BYTES);
  let to = 0;
  for (const row of rows) {
    // First the lines become one, then its pixels.
    line.fill(0);
    for (const [index, share] of row.shares.entries()) {
      const from = (row.first + index) * line.length;
      for (let at = 0; at < line.length; at += 1) {
        line[at] = (line[at] as number) + (picture.pixels[from + at] as number) * share;
      }
    }
    for (const { first, shares } of columns) {
      let [blue, green, red] = [0, 0, 0];
      let at = first * BYTES;
      for (const share of shares) {
        blue += (line[at] as number) * share;
        green += (line[at + 1] as number) * share;
        red += (line[at + 2] as number) * share;
        at += BYTES;
      }
      pixels[to] = blue + 0.5;
      pixels[to + 1] = green + 0.5;
      pixels[to + 2] = red + 0.5;
      to += BYTES;
    }
  }
  return { width, height, pixels };
}

interface Shares {
  /** The first pixel that takes part. */
  readonly first: number;
  /** How much of the mean it and its neighbours make up. */
  readonly shares: readonly number[];
}

function sharesOf(from: number, to: number): readonly Shares[] {
  const size = from / to;
  return Array.from({ length: to }, (_, index) => {
    const [start, end] = [index * size, Math.min(from, (index + 1) * size)];
    const first = Math.floor(start);
    const shares: number[] = [];
    for (let at = first; at < end - 1e-6; at += 1) {
      shares.push((Math.min(at + 1, end) - Math.max(at, start)) / size);
    }
    return { first, shares };
  });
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
