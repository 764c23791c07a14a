/** What a file is to a person, judged by its name: cards and icons say it. */
import { documentFamily } from '../../domain/documents/document-family.ts';
import { fileExtension } from '../../domain/files/file-names.ts';
import { type PreviewKind, previewKind } from '../../domain/files/preview-kind.ts';
import { highlightLanguageFor } from './file-texts.ts';

export type FileBadgeKind =
  'pdf' | 'sheet' | 'slides' | 'doc' | 'image' | 'diagram' | 'archive' | 'code' | 'other';

const BY_FAMILY = { text: 'doc', spreadsheet: 'sheet', presentation: 'slides' } as const;

const BY_PREVIEW: Partial<Record<PreviewKind, FileBadgeKind>> = {
  pdf: 'pdf',
  csv: 'sheet',
  markdown: 'doc',
  image: 'image',
  mermaid: 'diagram',
};

const ARCHIVE_EXTENSIONS = new Set(['zip', '7z', 'rar', 'tar', 'gz', 'tgz']);
const TEXT_EXTENSIONS = new Set(['txt', 'log']);

export function fileBadgeKind(name: string): FileBadgeKind {
  const family = documentFamily(name);
  const known = family ? BY_FAMILY[family] : BY_PREVIEW[previewKind(name)];
  if (known) return known;
  if (ARCHIVE_EXTENSIONS.has(fileExtension(name))) return 'archive';
  if (TEXT_EXTENSIONS.has(fileExtension(name))) return 'doc';
  return highlightLanguageFor(name) === null ? 'other' : 'code';
}
