import { expect, test } from 'vitest';
import { IpcValidationError } from './ipc-validate.ts';
import { memoryName, skillDraft, skillImportKeys, skillNameArg } from './memory-and-skills.ts';

const draft = { name: 'tidy-up', description: '', body: 'Tidy up.' };

test.each<[value: unknown, kept: unknown, check: (value: unknown) => unknown]>([
  [' Travel Plans (2).MD ', 'Travel Plans (2).MD', memoryName],
  ['Заметки.md', 'Заметки.md', memoryName],
  [' tidy-up ', 'tidy-up', skillNameArg],
  [{ ...draft, enabled: true }, draft, skillDraft],
])('takes %j as %j', (value, kept, check) => {
  expect(check(value)).toStrictEqual(kept);
});

test.each<[value: unknown, reason: string, check: (value: unknown) => unknown]>([
  ['../notes.md', 'memory file name', memoryName],
  ['a..md', 'memory file name', memoryName],
  ['_index.md', 'memory file name', memoryName],
  ['a/b.md', 'memory file name', memoryName],
  ['notes.txt', 'memory file name', memoryName],
  [`${'a'.repeat(65)}.md`, 'memory file name', memoryName],
  ['Tidy', 'skill name', skillNameArg],
  ['tidy--up', 'skill name', skillNameArg],
  ['../tidy', 'skill name', skillNameArg],
  [[draft], 'skill', skillDraft],
  [{ name: 'tidy' }, 'skill.description must be a string ≤ 1024', skillDraft],
  [Array(201).fill('a'), 'skill import keys', skillImportKeys],
  [[1], 'skill import key must be a string ≤ 512', skillImportKeys],
])('refuses %j with "%s"', (value, reason, check) => {
  expect(() => check(value)).toThrow(new IpcValidationError(reason));
});
