import { expect, test } from 'vitest';
import { DEFAULT_LANGUAGE_TOOLS } from '../../domain/language-tools/language-tools.ts';
import { type ProgramForm, withProgram } from './own-programs.ts';

const FORM: ProgramForm = { kind: 'formatters', name: '', files: '', command: '' };
const TOOLS = { ...DEFAULT_LANGUAGE_TOOLS, formatters: [{ id: 'taken', extensions: [] }] };

test.each<[string, Partial<ProgramForm>, object | undefined]>([
  ['a formatter of the engine', { name: ' gofmt ' }, { id: 'gofmt', extensions: [] }],
  [
    'a formatter with its files and arguments',
    {
      name: 'own',
      files: 'ts, .tsx ,js',
      command: `own --as "two words" $FILE`,
    },
    {
      id: 'own',
      command: ['own', '--as', 'two words', '$FILE'],
      extensions: ['.ts', '.tsx', '.js'],
    },
  ],
  ['a second program of a name', { name: 'taken' }, undefined],
  [
    'a language server without a command',
    { kind: 'servers', name: 'own', files: '.ts' },
    undefined,
  ],
  ['a language server without files', { kind: 'servers', name: 'own', command: 'own' }, undefined],
  ['a program that would read a secret', { name: 'own', command: 'own {env:KEY}' }, undefined],
])('%s', (_, form, program) => {
  const changed = withProgram(TOOLS, { ...FORM, ...form });
  expect(changed?.formatters.at(-1)).toEqual(program);
});
