import { expect, test } from 'vitest';
import { highlightLanguageFor, lineEndingOf, withLineEnding } from './file-texts.ts';

test('an edited file keeps the line endings it had', () => {
  expect(withLineEnding('a\nb\r\nc', lineEndingOf('x\r\ny'))).toBe('a\r\nb\r\nc');
  expect(lineEndingOf('\nx\r\n')).toBe('\n');
});

test.each([
  ['/w/Dockerfile.dev', 'dockerfile'],
  ['C:\\w\\.env.local', 'ini'],
  ['Makefile', 'makefile'],
  ['a.TSX', 'typescript'],
  ['a.constructor', null],
])('%s is coloured as %s', (path, language) => {
  expect(highlightLanguageFor(path)).toBe(language);
});
