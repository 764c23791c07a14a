/** Cuts the sheets of a workbook to what a window can show, whoever wrote them down. */
import type { PreviewSheet } from '../../../../domain/documents/document-preview.ts';
import { cutWithEllipsis } from '../../../../shared/plain-text.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';

export const PREVIEW_SHEETS_MAX = 32;
const PREVIEW_ROWS_MAX = 500;
const PREVIEW_COLUMNS_MAX = 50;
/** The mark of a cut included. */
export const PREVIEW_CELL_CHARS = 500;
const PREVIEW_SHEET_NAME_CHARS = 200;

/** Null when these are no sheets. */
export function parseSheets(value: unknown): readonly PreviewSheet[] | null {
  if (!Array.isArray(value)) return null;
  const sheets = value.slice(0, PREVIEW_SHEETS_MAX).map(parseSheet);
  return sheets.every(sheet => sheet !== null) ? sheets : null;
}

function parseSheet(value: unknown): PreviewSheet | null {
  if (!isRecord(value) || typeof value.name !== 'string' || !Array.isArray(value.rows)) return null;
  let truncated = value.truncated === true || value.rows.length > PREVIEW_ROWS_MAX;
  const rows = value.rows.slice(0, PREVIEW_ROWS_MAX).map((row: unknown) => {
    if (!Array.isArray(row)) return [];
    truncated ||= row.length > PREVIEW_COLUMNS_MAX;
    return row.slice(0, PREVIEW_COLUMNS_MAX).map((cell: unknown) => {
      const text = String(cell ?? '');
      truncated ||= text.length > PREVIEW_CELL_CHARS;
      return cutWithEllipsis(text, PREVIEW_CELL_CHARS);
    });
  });
  return { name: value.name.slice(0, PREVIEW_SHEET_NAME_CHARS), rows, truncated };
}
