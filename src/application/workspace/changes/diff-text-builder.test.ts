import { expect, test } from 'vitest';
import type { FileDiff } from '../../../domain/git/repository-changes.ts';
import { DiffTextBuilder } from './diff-text-builder.ts';

function fileDiff(path: string, ...texts: readonly string[]): FileDiff {
  const lines = texts.map(text => ({ kind: 'add', text, oldNo: null, newNo: 1 }) as const);
  const hunks = texts.length > 0 ? [{ header: '@@ -0,0 +1,1 @@', lines }] : [];
  return { path, status: 'added', binary: false, truncated: false, hunks };
}

const MARK = '… (diff truncated)';

test('all that fits stands there whole, and nothing claims that more is missing', () => {
  const builder = new DiffTextBuilder();
  expect(builder.append(fileDiff('a.ts', 'one', 'two'))).toBe(true);
  expect(builder.append(fileDiff('logo.png'))).toBe(true);
  expect(builder.finish(2)).toEqual({
    text: 'diff -- a/a.ts b/a.ts\n@@ -0,0 +1,1 @@\n+one\n+two\ndiff -- a/logo.png b/logo.png',
    files: 2,
    truncated: false,
  });
  expect(builder.finish(3).text.endsWith(`\n${MARK}`)).toBe(true);
});

test('a text never grows beyond its limit, and says that it was cut', () => {
  const builder = new DiffTextBuilder();
  const lines = Array.from({ length: 5000 }, (_, index) => `line ${index} ${'x'.repeat(20)}`);
  expect(builder.append(fileDiff('large.ts', ...lines))).toBe(false);
  const { text, truncated } = builder.finish(1);
  expect(text.length).toBeLessThanOrEqual(40_000);
  expect(text.length).toBeGreaterThan(39_900);
  expect([truncated, text.endsWith(`\n${MARK}`)]).toEqual([true, true]);
});

test('it speaks of no more than 50 files', () => {
  const builder = new DiffTextBuilder();
  const answers = Array.from({ length: 60 }, (_, index) => builder.append(fileDiff(`${index}`)));
  expect(answers.indexOf(false)).toBe(49);
  expect(builder.finish(60)).toMatchObject({ files: 50, truncated: true });
});
