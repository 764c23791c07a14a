import { expect, test } from 'vitest';
import { lowIntegrityCommandArgs, windowsCommandLine } from './windows-command-line.ts';

test('what cmd.exe would take apart stands in quotes', () => {
  const command = ['npm', 'a&b', 'two words', '', '--port=1'];
  expect(windowsCommandLine(command)).toBe('npm "a&b" "two words" "" --port=1');
});

test.each([
  [['npm', 'say "hi"'], 'server-args-quotes-windows'],
  [['npm', '%PATH%'], 'server-args-percent-windows'],
])('%j reaches no program as it stands', (command, code) => {
  expect(() => windowsCommandLine(command)).toThrow(code);
  expect(() => lowIntegrityCommandArgs(command)).toThrow(code);
});

test.each([
  [['C:\\My Tools\\x.exe'], 'process-sandbox-command-spaces'],
  [['npm', 'a&b'], 'process-sandbox-args-operators'],
])('the process sandbox refuses %j', (command, code) => {
  expect(() => lowIntegrityCommandArgs(command)).toThrow(code);
});

test('the process sandbox takes operators beside blanks, which it sets in quotes', () => {
  expect(lowIntegrityCommandArgs(['npm', 'a & b'])).toEqual(['npm', 'a & b']);
});
