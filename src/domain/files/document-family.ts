/** Which office documents belong together. */
import { fileExtension } from './file-names.ts';

export type DocumentFamily = 'text' | 'spreadsheet' | 'presentation';

const FAMILIES: ReadonlyMap<string, DocumentFamily> = new Map([
  ...family('text', 'docx docm dotx doc rtf odt pages'),
  ...family('spreadsheet', 'xlsx xlsm xltx xls ods numbers'),
  ...family('presentation', 'pptx pptm potx ppt odp key'),
]);

export function documentFamily(path: string): DocumentFamily | null {
  return FAMILIES.get(fileExtension(path)) ?? null;
}

function family(name: DocumentFamily, extensions: string) {
  return extensions.split(' ').map(extension => [extension, name] as const);
}
