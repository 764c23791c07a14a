import { MAX_EDIT_BYTES } from '../../../domain/files/preview-kind.ts';
import type { FamilyParsers } from '../argument-parser.ts';
import { chatId, path, pathList, remotePath, text, textQuery } from '../validators/port-parsers.ts';

const EXPORT_TEXT_MAX = 20 * 1024 * 1024;
const WIDGET_HTML_MAX = 256 * 1024 + 64;

export const FILES_ARGUMENTS = {
  showInFolder: [path],
  copyFile: [path],
  open: [path],
  workFolder: [chatId],
  workFolderPath: [chatId],
  openWorkFolder: [chatId],
  list: [path],
  find: [path, text(200, 'query')],
  read: [path],
  searchText: [path, textQuery],
  replaceText: [path, textQuery, text(10_000, 'replacement'), pathList],
  write: [path, text(MAX_EDIT_BYTES)],
  rename: [path, text(255, 'name')],
  move: [path, remotePath],
  remove: [path],
  attachPath: [path],
  saveCopy: [path],
  saveText: [text(120, 'name'), text(EXPORT_TEXT_MAX)],
  previewUrl: [path],
  documentPreview: [path],
  widgetUrl: [text(WIDGET_HTML_MAX, 'html')],
} as const satisfies FamilyParsers<'files'>;
