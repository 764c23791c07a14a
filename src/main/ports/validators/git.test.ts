import { expect, test } from 'vitest';
import { branchName, commitMessage, commitPaths, repoPath } from './git.ts';
import { IpcValidationError } from './ipc-validate.ts';

test('takes paths within the repository, and names and messages without the blanks around', () => {
  expect(repoPath('src/..a/b c.ts')).toBe('src/..a/b c.ts');
  expect(branchName(' feature/new ')).toBe('feature/new');
  expect(commitMessage(' Tidy up\n')).toBe('Tidy up');
});

test('a commit keeps every file that the user chose', () => {
  const paths = Array.from({ length: 401 }, (_, at) => `src/${at}.ts`);
  expect(commitPaths(paths)).toStrictEqual(paths);
});

test.each<[value: unknown, reason: string, check: (value: unknown) => unknown]>([
  ['/etc/passwd', 'filepath', repoPath],
  ['src/../../a', 'filepath', repoPath],
  ['src\\..\\..\\a', 'filepath', repoPath],
  ['src//a', 'filepath', repoPath],
  ['src/', 'filepath', repoPath],
  ['', 'filepath', repoPath],
  ['a\0b', 'filepath', repoPath],
  [['a', '../b'], 'filepath', commitPaths],
  ['a', 'paths', commitPaths],
  ['v1.lock', 'branch', branchName],
  ['--force', 'branch', branchName],
  [' ', 'branch', branchName],
  [' ', 'message', commitMessage],
])('refuses %j with "%s"', (value, reason, check) => {
  expect(() => check(value)).toThrow(new IpcValidationError(reason));
});
