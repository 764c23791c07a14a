/** What the user draws on the picture of a page, in the page's own CSS pixels. */
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';

/** The theme's variables. A mark keeps the colour that its variable had when it was begun. */
export const ANNOTATION_COLORS = [
  '--annotation-terracotta',
  '--annotation-red',
  '--annotation-yellow',
  '--annotation-green',
  '--annotation-blue',
  '--annotation-white',
] as const;
export const ANNOTATION_WIDTHS = [3, 6, 10] as const;
export const ANNOTATION_TEXT_SIZE = 22;
const TEXT_FONT = 'system-ui, sans-serif';
/** A smaller frame was a slip of the hand. */
const RECT_MIN_SIZE = 2;

export type Point = readonly [x: number, y: number];

interface PenMark {
  readonly kind: 'pen';
  readonly points: readonly Point[];
  readonly color: string;
  readonly width: number;
}

interface RectMark {
  readonly kind: 'rect';
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly color: string;
  readonly width: number;
}

interface TextMark {
  readonly kind: 'text';
  /** Of its upper left corner. */
  readonly x: number;
  readonly y: number;
  readonly text: string;
  readonly color: string;
  readonly size: number;
}

export type DrawnMark = PenMark | RectMark;
export type AnnotationMark = DrawnMark | TextMark;

/** The mark as the pointer has moved on; a frame may grow to any side. */
export function drawnTo(mark: DrawnMark, [x, y]: Point): DrawnMark {
  return mark.kind === 'pen'
    ? { ...mark, points: [...mark.points, [x, y]] }
    : { ...mark, w: x - mark.x, h: y - mark.y };
}

/** The mark as it stays; null for none. */
export function finishedMark(mark: DrawnMark): DrawnMark | null {
  if (mark.kind === 'pen') return mark;
  const { x, y, w, h } = mark;
  const [width, height] = [Math.abs(w), Math.abs(h)];
  if (width <= RECT_MIN_SIZE || height <= RECT_MIN_SIZE) return null;
  return { ...mark, x: Math.min(x, x + w), y: Math.min(y, y + h), w: width, h: height };
}

/** The picture in its full resolution, with the marks on it. */
export async function renderAnnotatedImage(
  frame: AnnotationFrame,
  marks: readonly AnnotationMark[],
): Promise<File> {
  const picture = new Image();
  picture.src = frame.image;
  await picture.decode();
  const canvas = document.createElement('canvas');
  canvas.width = picture.naturalWidth || frame.width;
  canvas.height = picture.naturalHeight || frame.height;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas to draw on');
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  for (const mark of marks) drawAnnotationMark(context, mark, canvas.width / frame.width);
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
  if (!blob) throw new Error('the picture could not be written');
  return new File([blob], 'annotation.png', { type: 'image/png' });
}

function drawAnnotationMark(
  context: CanvasRenderingContext2D,
  mark: AnnotationMark,
  scale: number,
): void {
  context.strokeStyle = mark.color;
  context.fillStyle = mark.color;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  if (mark.kind === 'text') {
    context.font = `600 ${mark.size * scale}px ${TEXT_FONT}`;
    context.textBaseline = 'top';
    context.fillText(mark.text, mark.x * scale, mark.y * scale);
    return;
  }
  context.lineWidth = mark.width * scale;
  context.beginPath();
  if (mark.kind === 'rect') {
    context.rect(mark.x * scale, mark.y * scale, mark.w * scale, mark.h * scale);
  } else {
    // A line from a point to itself is what makes a dot.
    const [first] = mark.points;
    if (first) context.moveTo(first[0] * scale, first[1] * scale);
    for (const [x, y] of mark.points) context.lineTo(x * scale, y * scale);
  }
  context.stroke();
}
