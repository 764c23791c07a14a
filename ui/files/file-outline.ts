/** The outline of a file for which there is no picture. */
import { type FileBadgeKind, fileBadgeKind } from '../../src/application/files/file-badge-kind.ts';
import type { IconName } from '../kit/icon-paths.ts';

const OUTLINES: Readonly<Record<FileBadgeKind, IconName>> = {
  pdf: 'fileText',
  sheet: 'fileSheet',
  slides: 'fileSlides',
  doc: 'fileText',
  image: 'fileImage',
  diagram: 'fileDiagram',
  archive: 'fileArchive',
  code: 'fileCode',
  other: 'file',
};

export function fileOutline(name: string): IconName {
  return OUTLINES[fileBadgeKind(name)];
}
