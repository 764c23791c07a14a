/** Writes what an X11 screen shows as a PNG file, windows of other programs included. */
import { writeFileSync } from 'node:fs';
import { crc32, deflateSync } from 'node:zlib';
import type { XGeometry, XImage } from 'x11';
import { X11Connection } from '../../../src/shell/system/x11-connection.ts';

const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
const [BITS, RGB] = [8, 2];

export async function takePicture(display: string, file: string): Promise<void> {
  const connection = await X11Connection.open(display);
  try {
    const { root } = connection;
    const { width, height } = await connection.ask<XGeometry>((client, answer) =>
      client.GetGeometry(root, answer),
    );
    const { data } = await connection.ask<XImage>((client, answer) =>
      client.GetImage(2, root, 0, 0, width, height, 0xffffff, answer),
    );
    writeFileSync(file, png(data, width, height));
  } finally {
    connection.close();
  }
}

/** The screen's pixels are blue, green, red and a byte without meaning. */
function png(pixels: Buffer, width: number, height: number): Buffer {
  const lines = Buffer.alloc((width * 3 + 1) * height);
  let to = 0;
  for (let from = 0; from < width * height * 4; from += 4) {
    if (from % (width * 4) === 0) to += 1;
    lines[to++] = pixels[from + 2] ?? 0;
    lines[to++] = pixels[from + 1] ?? 0;
    lines[to++] = pixels[from] ?? 0;
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([BITS, RGB], 8);
  return Buffer.concat([
    PNG,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(lines, { level: 1 })),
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
