/** Which office documents belong together. */
import { fileExtension } from '../files/file-names.ts';

export type DocumentFamily = 'text' | 'spreadsheet' | 'presentation';

const TEXT_DOCUMENTS = ['docx', 'docm', 'dotx', 'doc', 'rtf', 'odt', 'pages'];
const SPREADSHEETS = ['xlsx', 'xlsm', 'xltx', 'xls', 'ods', 'numbers'];
const PRESENTATIONS = ['pptx', 'pptm', 'potx', 'ppt', 'odp', 'key'];

/** Null for what is no office document. */
export function documentFamily(path: string): DocumentFamily | null {
  const extension = fileExtension(path);
  if (TEXT_DOCUMENTS.includes(extension)) return 'text';
  if (SPREADSHEETS.includes(extension)) return 'spreadsheet';
  return PRESENTATIONS.includes(extension) ? 'presentation' : null;
}
