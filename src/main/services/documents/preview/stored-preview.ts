/** A preview that lies ready in its folder, and the file that tells what it is. */
import { lstat, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '../../../../shared/node/atomic-write.ts';
import { isIntegerWithin, isRecord } from '../../../../shared/unknown-values.ts';
import { PREVIEW_CELL_CHARS, PREVIEW_SHEETS_MAX, parseSheets } from './parse-sheets.ts';
import { DETAIL_CHARS, imageNote, isBareName, type MadePreview } from './toolkit-answer.ts';

const RESULT = 'result.json';
/** The first version that marks every cell it cuts. */
const SHEET_CELL_CACHE_VERSION = 1;
/** The first version that also knows of sheets left out. */
const SHEET_CACHE_VERSION = 2;

type Stored = Readonly<Record<string, unknown>>;

export async function writeStoredPreview(
  folder: string,
  preview: MadePreview,
  { hasOffice }: { readonly hasOffice: boolean },
): Promise<void> {
  const stored = {
    ...preview,
    ...(preview.kind === 'sheet' && { sheetCacheVersion: SHEET_CACHE_VERSION }),
    ...(!hasOffice && { withoutOffice: true }),
  };
  await writeFileAtomic(join(folder, RESULT), JSON.stringify(stored));
}

/** Null where there is none, or none that still serves. */
export async function readStoredPreview(
  folder: string,
  { hasOffice }: { readonly hasOffice: boolean },
): Promise<MadePreview | null> {
  const stored = await readResult(folder);
  // LibreOffice, once installed, shows more than was seen without it.
  if (!stored || (hasOffice && stored.withoutOffice === true)) return null;
  const { kind, name, reason, detail } = stored;
  switch (kind) {
    case 'pdf':
    case 'html':
    case 'image':
      if (typeof name !== 'string' || !(await holdsFile(folder, name))) return null;
      return kind === 'image' ? { kind, name, note: imageNote(stored.note) } : { kind, name };
    case 'sheet':
      return storedSheets(stored);
    case 'none':
      if (reason !== 'unsupported') return null;
      return {
        kind,
        reason,
        ...(typeof detail === 'string' && { detail: detail.slice(0, DETAIL_CHARS) }),
      };
    default:
      return null;
  }
}

/** Whether a plain file of this name lies there, and not a link to one. */
export async function holdsFile(folder: string, name: string): Promise<boolean> {
  if (!isBareName(name)) return false;
  const entry = await lstat(join(folder, name)).catch(() => null);
  return entry?.isFile() === true;
}

async function readResult(folder: string): Promise<Stored | null> {
  try {
    const value: unknown = JSON.parse(await readFile(join(folder, RESULT), 'utf8'));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

function storedSheets({ sheetCacheVersion: version, ...stored }: Stored): MadePreview | null {
  const sheets = parseSheets(stored.sheets);
  if (!sheets) return null;
  if (sheets.length === PREVIEW_SHEETS_MAX && version !== SHEET_CACHE_VERSION) return null;
  const marksCuts = version === SHEET_CELL_CACHE_VERSION || version === SHEET_CACHE_VERSION;
  const cells = sheets.flatMap(({ rows }) => rows.flat());
  if (!marksCuts && cells.some(({ length }) => length === PREVIEW_CELL_CHARS)) return null;
  const { omittedSheets } = stored;
  if (omittedSheets === undefined) return { kind: 'sheet', sheets };
  const isOmitted = isIntegerWithin(omittedSheets, 1, Number.MAX_SAFE_INTEGER);
  return isOmitted && sheets.length > 0 ? { kind: 'sheet', sheets, omittedSheets } : null;
}
