import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { branchNameProblem, entryNameProblem } from './workspace-names.ts';

test.each([
  ['feature/new', null],
  ['задача-1', null],
  ['', 'empty'],
  ['a'.repeat(201), 'tooLong'],
  ['feature/.hidden', 'invalid'],
  ['a.lock/b', 'invalid'],
  ['a b', 'invalid'],
  ['HEAD', 'invalid'],
  ['-d', 'invalid'],
  ['a@{1}', 'invalid'],
])('the branch name "%s": %s', (name, problem) => {
  expect(branchNameProblem(name)).toBe(problem);
});

test('git takes every branch name that is accepted', () => {
  const pieces = ['', 'a', 'й', '.', '/', '-', '@', '{', 'HEAD', '.lock'];
  const names = pieces.flatMap(a => pieces.flatMap(b => pieces.map(c => a + b + c)));
  const accepted = [...new Set(names)].filter(name => branchNameProblem(name) === null);
  expect(accepted.length).toBeGreaterThan(100);
  const check = ['git', 'check-ref-format', '--branch'];
  const taken = execFileSync('xargs', ['-0', '-n1', '-P8', ...check], {
    input: accepted.join('\0'),
  });
  expect(taken.toString().trim().split('\n').toSorted()).toEqual(accepted.toSorted());
});

test.each([
  ['Отчёт (2).txt', null],
  [' ', 'empty'],
  ['..', 'invalid'],
  ['a/b', 'invalid'],
  ['a\\b', 'invalid'],
  ['a\n', 'invalid'],
  ['name.', 'invalid'],
  ['Aux.log', 'invalid'],
  ['a'.repeat(256), 'invalid'],
])('the file name %j: %s', (name, problem) => {
  expect(entryNameProblem(name)).toBe(problem);
});
