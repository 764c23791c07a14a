/** Which outline stands for a file. */
import { type FileBadgeKind, fileBadgeKind } from '../../src/application/files/file-badge-kind.ts';
import { fileExtension, lastSegment } from '../../src/domain/files/file-names.ts';
import type { IconName } from '../kit/icon-paths.ts';

const FILE_KIND_GLYPHS: Readonly<Record<FileBadgeKind, IconName>> = {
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

const BY_NAME = new Map([
  ...drawn('fileSettings', 'dockerfile package.json package-lock.json .env .editorconfig'),
  ...drawn('fileSettings', '.gitignore .gitattributes .gitmodules'),
  ...drawn('fileText', 'license licence'),
]);

const BY_EXTENSION = new Map([
  ...drawn('fileData', 'json jsonc xml sql'),
  ...drawn('fileSettings', 'yml yaml toml ini cfg conf properties lock gradle'),
  ...drawn('fileScript', 'sh bash zsh fish ps1 psm1 bat cmd'),
  ...drawn('fileCode', 'sass cxx svelte scala lua pl hs dart graphql gql wasm'),
  ...drawn('fileAudio', 'mp3 wav ogg flac'),
  ...drawn('fileVideo', 'mp4 mov avi mkv webm'),
  ...drawn('fileFont', 'ttf otf woff woff2 eot'),
]);

export function fileIconName(name: string): IconName {
  return (
    BY_NAME.get(lastSegment(name).toLowerCase()) ??
    BY_EXTENSION.get(fileExtension(name)) ??
    FILE_KIND_GLYPHS[fileBadgeKind(name)]
  );
}

function drawn(icon: IconName, words: string) {
  return words.split(' ').map(word => [word, icon] as const);
}
