import { expect, test } from 'vitest';
import { previewKind } from './preview-kind.ts';

test.each([
  ['Report.DOCX', 'document'],
  ['notes.MD', 'markdown'],
  ['logo.svg', 'image'],
  ['lib.so', 'binary'],
  ['archive.tar.gz', 'binary'],
  ['/src.zip/Makefile', 'code'],
  ['constructor', 'code'],
])('%s is shown as %s', (path, kind) => {
  expect(previewKind(path)).toBe(kind);
});
