import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { readStoredPreview, writeStoredPreview } from './stored-preview.ts';
import { readToolkitAnswer } from './toolkit-answer.ts';

const sheets = (count: number, rows: unknown = [['a']]) =>
  Array.from({ length: count }, () => ({ name: 'Sheet', rows }));
const failed = (detail: string) => ({ kind: 'none', reason: 'failed', detail });

test.each<[unknown, object]>([
  ['no JSON', failed('bad toolkit output')],
  [[], failed('bad toolkit output')],
  [
    { kind: 'pdf', path: '/out/a.pdf' },
    { kind: 'pdf', name: 'a.pdf' },
  ],
  [
    { kind: 'image', path: 'a.png', note: 'page' },
    { kind: 'image', name: 'a.png', note: 'page' },
  ],
  [{ kind: 'pdf', path: '../x.pdf' }, failed('preview outside its folder')],
  [{ kind: 'html', path: '/other/x.html' }, failed('preview outside its folder')],
  [{ kind: 'pdf', path: '..' }, failed('preview outside its folder')],
  [{ kind: 'pdf' }, failed('preview outside its folder')],
  [{ kind: 'sheet', sheets: [{ name: 'a' }] }, failed('bad sheets')],
  [
    { kind: 'none', reason: 'unknown' },
    { kind: 'none', reason: 'unsupported', detail: 'unknown' },
  ],
  [{ kind: 'other', reason: 'why' }, failed('why')],
])('the answer %j is read', (answer, preview) => {
  const output = typeof answer === 'string' ? answer : JSON.stringify(answer);
  expect(readToolkitAnswer(`${output}\n`, '/out')).toEqual(preview);
});

test.each([
  [32, 40, 8],
  [40, undefined, 8],
  [32, 20, undefined],
])('of %i given sheets of %s, %s are left out', (count, totalSheets, omittedSheets) => {
  const answer = JSON.stringify({ kind: 'sheet', sheets: sheets(count), totalSheets });
  const preview = readToolkitAnswer(answer, '/out');
  expect(preview).toHaveProperty('sheets.length', 32);
  expect('omittedSheets' in preview ? preview.omittedSheets : undefined).toBe(omittedSheets);
});

test.each<[string, unknown[], unknown[], boolean]>([
  ['rows', Array(501).fill([]), Array(500).fill([]), true],
  ['cells', [Array(51).fill(1)], [Array(50).fill('1')], true],
  ['long texts', [['x'.repeat(501)]], [[`${'x'.repeat(499)}…`]], true],
  ['halves of characters', [[`${'x'.repeat(498)}😀x`]], [[`${'x'.repeat(498)}…`]], true],
  ['nothing', [['x'.repeat(500), null], 'no row'], [['x'.repeat(500), ''], []], false],
])('too large a sheet loses %s', (_, given, rows, truncated) => {
  const answer = JSON.stringify({ kind: 'sheet', sheets: sheets(1, given) });
  expect(readToolkitAnswer(answer, '/out')).toMatchObject({ sheets: [{ rows, truncated }] });
});

test.each<[string, object, boolean]>([
  ['a file that is gone', { kind: 'pdf', name: 'gone.pdf' }, false],
  ['a file elsewhere', { kind: 'pdf', name: '../a.pdf' }, false],
  ['its file', { kind: 'pdf', name: 'a.pdf' }, true],
  ['a failure', { kind: 'none', reason: 'failed' }, false],
  ['sheets that may lack some', { kind: 'sheet', sheets: sheets(32) }, false],
  ['sheets with a cut text', { kind: 'sheet', sheets: sheets(1, [['x'.repeat(500)]]) }, false],
  ['sheets of old', { kind: 'sheet', sheets: sheets(1) }, true],
  ['what was seen without LibreOffice', { kind: 'pdf', name: 'a.pdf', withoutOffice: true }, false],
])('a preview kept with %s serves again: %s', async (_, stored, serves) => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'a.pdf'), '');
  writeFileSync(join(folder, 'result.json'), JSON.stringify(stored));
  expect((await readStoredPreview(folder, { hasOffice: true })) !== null).toBe(serves);
});

test('all 32 shown sheets of a larger workbook are found again', async () => {
  const folder = temporaryFolder();
  const answer = JSON.stringify({ kind: 'sheet', sheets: sheets(32), totalSheets: 40 });
  const preview = readToolkitAnswer(answer, folder);
  if (preview.kind !== 'sheet') throw new Error('no sheets');
  await writeStoredPreview(folder, preview, { hasOffice: true });
  expect(await readStoredPreview(folder, { hasOffice: true })).toEqual(preview);
});
