/** What the backends tell of a picture. */

const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
const PNG_HEADER_BYTES = 24;

export interface ImageSize {
  readonly width: number;
  readonly height: number;
}

/** Null when the bytes aren't a PNG. */
export function readPngSize(bytes: Uint8Array): ImageSize | null {
  const png = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (png.length < PNG_HEADER_BYTES || !png.subarray(0, 8).equals(PNG_SIGNATURE)) return null;
  if (png.toString('latin1', 12, 16) !== 'IHDR') return null;
  return { width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
}

export interface CaptionInput {
  /** What was captured, as in "display 0 of 2". */
  readonly label: string;
  readonly originX: number;
  readonly originY: number;
  /** Of the captured area, in screen units. */
  readonly width: number;
  readonly height: number;
  readonly imageWidth: number;
  readonly imageHeight: number;
  /** Image pixels for each screen unit. */
  readonly scale: number;
  readonly unit?: string;
}

/** Tells the agent how to turn what it sees into where to click. */
export function screenshotCaption(input: CaptionInput): string {
  const { label, originX, originY, width, height, imageWidth, imageHeight } = input;
  const scale = Number(input.scale.toFixed(5));
  const unit = input.unit ?? 'physical pixels';
  return [
    `Screenshot of ${label}: captured area ${width}x${height} ${unit} at origin (${originX}, ${originY}).`,
    `Image size ${imageWidth}x${imageHeight}, scale ${scale} (image = screen * scale).`,
    `To act on something you see at image pixel (ix, iy) use screen coordinates x = ${originX} + round(ix / ${scale}), y = ${originY} + round(iy / ${scale}).`,
  ].join('\n');
}
