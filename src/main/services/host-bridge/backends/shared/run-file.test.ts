import { chmodSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { findExecutable } from './find-executable.ts';
import { describeFailure, parseJsonLines, runFile } from './run-file.ts';

const SILENT = 'setInterval(() => {}, 1000)';
const FIVE_LINES = 'console.error("1\\n2\\n\\n3\\n4\\n5"); process.exitCode = 3';
const FLOOD = 'process.stdout.write("x".repeat(1000))';

test.each([
  ['завершился с кодом 3: 3 | 4 | 5', FIVE_LINES, {}],
  ['не ответил вовремя', SILENT, { timeoutMs: 300 }],
  ['вывел слишком много данных и был остановлен', FLOOD, { maxBuffer: 100 }],
])('tells that a program %s', async (end, script, options) => {
  const run = await runFile(process.execPath, ['-e', script], options);
  expect(describeFailure('node', run)).toBe(`node ${end}`);
});

test('tells where a program comes from that is missing, and which words no program can get', async () => {
  const missing = await runFile('/no/such/program', []);
  expect(describeFailure('sips', missing, 'входит в macOS')).toBe('Не найден sips: входит в macOS');
  const refused = await runFile(process.execPath, ['a\0b']);
  expect(describeFailure('node', refused)).toMatch(/^Не удалось запустить node: /);
});

test('finds a program as soon as it is installed, and never in a relative folder', async () => {
  const folder = temporaryFolder();
  const env = { PATH: folder };
  const program = join(folder, 'brush');
  writeFileSync(program, '', { mode: 0o644 });
  expect(await findExecutable('brush', env)).toBeNull();
  chmodSync(program, 0o755);
  expect(await findExecutable('brush', env)).toBe(program);
  expect(await findExecutable('brush', { PATH: relative('.', folder) })).toBeNull();
});

test('takes the objects out of whatever a helper prints', () => {
  const output = 'Warning\r\n  {"ok":true} \n[1]\n{broken\n{"last":1}';
  expect(parseJsonLines(output)).toEqual([{ ok: true }, { last: 1 }]);
});
