/** What a window is given to show of an office document. */

export type DocumentPreview =
  | { readonly kind: 'pdf' | 'html'; readonly url: string }
  | { readonly kind: 'image'; readonly url: string; readonly note: ImageNote }
  | SheetsPreview
  | NoPreview;

/** A page that was drawn, or only the small picture that the document carries. */
export type ImageNote = 'page' | 'thumbnail';

export interface SheetsPreview {
  readonly kind: 'sheet';
  readonly sheets: readonly PreviewSheet[];
  /** Absent when all are shown. */
  readonly omittedSheets?: number;
}

export interface PreviewSheet {
  readonly name: string;
  /** What the cells show. */
  readonly rows: readonly (readonly string[])[];
  /** Rows, cells or texts were cut. */
  readonly truncated: boolean;
}

export interface NoPreview {
  readonly kind: 'none';
  /** "preparing": asking again later helps. "unavailable": the preparation failed. */
  readonly reason: 'preparing' | 'unavailable' | 'unsupported' | 'failed';
  readonly detail?: string;
}
