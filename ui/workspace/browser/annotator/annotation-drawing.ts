/** The marks on a picture, with the one that is being made. */
import {
  ANNOTATION_TEXT_SIZE,
  type AnnotationMark,
  type DrawnMark,
  drawnTo,
  finishedMark,
  type Point,
} from './annotation-marks.ts';

export interface TextEntry {
  readonly x: number;
  readonly y: number;
  readonly value: string;
}

export interface AnnotationDrawing {
  /** In the order in which they were made. */
  readonly marks: readonly AnnotationMark[];
  readonly drawn: DrawnMark | null;
  readonly entry: TextEntry | null;
}

export type DrawingStep =
  | { readonly type: 'begin'; readonly mark: DrawnMark }
  | { readonly type: 'move'; readonly to: Point }
  | { readonly type: 'finish' | 'undo' | 'drop text' }
  | { readonly type: 'begin text'; readonly at: Point }
  | { readonly type: 'write'; readonly value: string }
  | { readonly type: 'keep text'; readonly color: string }
  /** These are all, with the text that was being written. */
  | { readonly type: 'settle'; readonly marks: readonly AnnotationMark[] }
  /** They have gone into the message; what was drawn meanwhile stays. */
  | { readonly type: 'take away'; readonly marks: readonly AnnotationMark[] };

export const NOTHING_DRAWN: AnnotationDrawing = { marks: [], drawn: null, entry: null };

export function afterStep(drawing: AnnotationDrawing, step: DrawingStep): AnnotationDrawing {
  const { marks, drawn, entry } = drawing;
  switch (step.type) {
    case 'begin':
      return { ...drawing, drawn: step.mark };
    case 'move':
      return drawn ? { ...drawing, drawn: drawnTo(drawn, step.to) } : drawing;
    case 'finish': {
      const mark = drawn && finishedMark(drawn);
      return { ...drawing, drawn: null, marks: mark ? [...marks, mark] : marks };
    }
    case 'undo':
      return { ...drawing, marks: marks.slice(0, -1) };
    case 'begin text':
      return { ...drawing, entry: { x: step.at[0], y: step.at[1], value: '' } };
    case 'write':
      return { ...drawing, entry: entry && { ...entry, value: step.value } };
    case 'drop text':
      return { ...drawing, entry: null };
    case 'keep text':
      return { ...drawing, entry: null, marks: marksWithText(drawing, step.color) };
    case 'settle':
      return { ...drawing, entry: null, marks: step.marks };
    case 'take away':
      return { ...drawing, marks: marks.filter(mark => !step.marks.includes(mark)) };
  }
}

/** With the text that is being written, unless it is blank. */
export function marksWithText(
  { marks, entry }: Pick<AnnotationDrawing, 'marks' | 'entry'>,
  color: string,
): readonly AnnotationMark[] {
  const text = entry?.value.trim();
  if (!entry || !text) return marks;
  const { x, y } = entry;
  return [...marks, { kind: 'text', x, y, text, color, size: ANNOTATION_TEXT_SIZE }];
}
