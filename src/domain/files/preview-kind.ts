/** How the workspace shows a file, judged by its name alone. */
import { documentFamily } from '../documents/document-family.ts';
import { fileExtension } from './file-names.ts';

/** The largest text file that the file view reads whole or writes. */
export const MAX_EDIT_BYTES = 1_000_000;

export type PreviewKind =
  'document' | 'markdown' | 'mermaid' | 'csv' | 'pdf' | 'html' | 'image' | 'binary' | 'code';

/** The built-in editor, or the computer's own program for the file. */
export type FileOpener = 'notepad' | 'system';

const DEFAULT_FILE_OPENER: FileOpener = 'notepad';

const BINARY =
  'zip gz tgz 7z rar exe dll so dylib bin msi dmg iso mp3 mp4 mov avi wav flac ttf otf woff ' +
  'woff2 sqlite db class jar pyc node wasm vhdx';

const KINDS: ReadonlyMap<string, PreviewKind> = new Map([
  ...kind('markdown', 'md markdown mdx'),
  ...kind('mermaid', 'mmd mermaid'),
  ...kind('csv', 'csv tsv'),
  ...kind('pdf', 'pdf'),
  ...kind('html', 'html htm'),
  ...kind('image', 'png jpg jpeg gif webp svg bmp ico avif'),
  ...kind('binary', BINARY),
]);

export function previewKind(path: string): PreviewKind {
  if (documentFamily(path)) return 'document';
  return KINDS.get(fileExtension(path)) ?? 'code';
}

export function previewsInApp(path: string): boolean {
  return previewKind(path) !== 'binary';
}

/** Whether the built-in editor opens the file, for a user who has chosen that opener. */
export function opensInNotepad(path: string, opener: FileOpener = DEFAULT_FILE_OPENER): boolean {
  const kind = previewKind(path);
  return opener === 'notepad' && kind !== 'binary' && kind !== 'document';
}

/** Reads a stored setting. */
export function fileOpenerOf(value: unknown): FileOpener {
  return value === 'system' ? 'system' : DEFAULT_FILE_OPENER;
}

function kind(name: PreviewKind, extensions: string) {
  return extensions.split(' ').map(extension => [extension, name] as const);
}
