/** Which view shows a file, by its name. */
import { fileExtension } from '../../../src/domain/files/file-names.ts';
import { type PreviewKind, previewKind } from '../../../src/domain/files/preview-kind.ts';

/** Read as text: shown as what it describes, or as the text itself. */
export type DrawnKind = 'svg' | 'html' | 'markdown' | 'mermaid' | 'csv';
export type ViewKind = 'image' | 'pdf' | 'document' | 'code' | DrawnKind;

const DRAWN: ReadonlySet<PreviewKind> = new Set(['html', 'markdown', 'mermaid', 'csv']);
const WHOLE: ReadonlySet<PreviewKind> = new Set(['image', 'pdf', 'document']);

export function viewKindOf(path: string): ViewKind {
  if (fileExtension(path) === 'svg') return 'svg';
  const kind = previewKind(path);
  return WHOLE.has(kind) || DRAWN.has(kind) ? (kind as ViewKind) : 'code';
}

export function isReadAsText(kind: ViewKind): kind is DrawnKind | 'code' {
  return kind === 'code' || isDrawn(kind);
}

export function isDrawn(kind: ViewKind): kind is DrawnKind {
  return kind === 'svg' || DRAWN.has(kind as PreviewKind);
}
