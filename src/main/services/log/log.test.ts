import {
  existsSync,
  mkdirSync,
  readFileSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { log, logFlushed, setLogConsole, setLogFile } from './log.ts';
import { forgetSecret, rememberSecret } from './secrets.ts';
import { ServiceEmitter } from './service-emitter.ts';

const MEBIBYTE = 1024 * 1024;

beforeEach(() => setLogConsole(false));

test('no secret reaches the file or the console, whoever logs it', async () => {
  const file = useLogFile();
  setLogConsole(true);
  const console = vi.spyOn(globalThis.console, 'log').mockImplementation(() => {});
  rememberSecret('hunter2');
  onTestFinished(() => {
    forgetSecret('hunter2');
    console.mockRestore();
  });
  log('connectors: password hunter2');
  const events = new ServiceEmitter<string>();
  events.subscribe(password => {
    throw new Error(`cannot use ${password}`);
  });
  events.emit('hunter2');
  await logFlushed();

  const written = readFileSync(file, 'utf8');
  expect(written).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z connectors: password \*\*\*\n/);
  expect(written).toContain('Z service event listener failed: Error: cannot use ***\n');
  const echoed = console.mock.calls.map(([line]) => `${line}\n`).join('');
  expect(echoed.replaceAll('[verdal] ', '')).toBe(written);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('lines keep their order, through full batches and a change of the file', async () => {
  const first = useLogFile('earlier line\n');
  const lines = Array.from({ length: 2000 }, (_, index) => `${index}`.padEnd(100, '.'));
  lines.push('ы'.repeat(70_000));
  for (const line of lines) log(line);
  const second = useLogFile();
  log('later');
  await logFlushed();
  expect(textsIn(first)).toEqual(['earlier line', ...lines]);
  expect(textsIn(second)).toEqual(['later']);
});

test.each([
  ['grows up to its limit', 5 * MEBIBYTE, false],
  ['gives way to a new one beyond it', 5 * MEBIBYTE + 1, true],
])('the file %s', async (_, size, rotated) => {
  const file = useLogFile('');
  truncateSync(file, size);
  writeFileSync(`${file}.1`, 'oldest');
  log('next');
  await logFlushed();
  expect(statSync(`${file}.1`).size).toBe(rotated ? size : 'oldest'.length);
  expect(statSync(file).size > size).toBe(!rotated);
});

test('a file that cannot be written costs only the lines of that time', async () => {
  const folder = join(temporaryFolder(), 'not there yet');
  const file = join(folder, 'verdal.log');
  setLogFile(file);
  log('lost');
  await logFlushed();
  expect(existsSync(file)).toBe(false);
  mkdirSync(folder);
  log('kept');
  await logFlushed();
  expect(textsIn(file)).toEqual(['kept']);
});

function useLogFile(content?: string): string {
  const file = join(temporaryFolder(), 'verdal.log');
  if (content !== undefined) writeFileSync(file, content);
  setLogFile(file);
  return file;
}

/** The lines without their times. */
function textsIn(file: string): string[] {
  const lines = readFileSync(file, 'utf8').trimEnd().split('\n');
  return lines.map(line => line.replace(/^\S+Z /, ''));
}
