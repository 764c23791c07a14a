import { expect, test } from 'vitest';
import { agentProfile } from '../../../test/support/agent/agent-profile.ts';
import { remoteWorkspacePath } from '../../domain/servers/remote-workspace-path.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { mentionAgents, mentionAt, mentionFiles, mentionInsertion } from './mentions.ts';

test.each([
  ['@', 1, '', 0],
  ['see @src/ma here', 11, 'src/ma', 4],
  ['see @src/ma here', 8, 'src', 4],
  ['line\n@a', 7, 'a', 5],
  ['me@home', 7, null, null],
  ['see @a b', 8, null, null],
  ['@a@b', 4, null, null],
])('in "%s" the mention at %i is %j', (text, caret, query, start) => {
  expect(mentionAt(text, caret)).toEqual(query === null ? null : { query, start, end: caret });
});

test('a file that begins as it was typed comes first, then the nearest, and eight in all', () => {
  const roots = ['site', 'notes'].map(label => ({ path: `/${label}`, label }));
  const inRoot = (root: string, ...all: string[]) =>
    all.map(rel => ({ path: `/${root}/${rel}`, rel }));
  const many = Array.from({ length: 9 }, (_, index) => `deep/below/old-plan-${index}`);
  const files = mentionFiles('Plan', roots, [
    inRoot('site', ...many, 'old-plan.md'),
    inRoot('notes', 'of/last/year/plan.md'),
  ]);
  expect(files.map(({ path }) => path).slice(0, 2)).toEqual([
    '/notes/of/last/year/plan.md',
    '/site/old-plan.md',
  ]);
  expect(files).toHaveLength(8);
});

test('only agents to which the task may delegate are offered', () => {
  const agents = [agentProfile('1', 'Code reader')];
  const offered = (query: string, agent?: string) =>
    mentionAgents(query, agents, { ...DEFAULT_TASK_SETTINGS, ...(agent && { agent }) });
  expect(offered('').map(({ name }) => name)).toEqual(['general', 'explore', 'Code reader']);
  expect(offered('READ').map(mentionInsertion)).toEqual(['@"Code reader" ']);
  expect(offered('', 'verdal-plan')).toEqual([]);
});

test.each([
  ['C:\\my "own"\\a.txt', '@"C:\\\\my \\"own\\"\\\\a.txt" '],
  [remoteWorkspacePath('c', 'src/a b.ts'), '@"./src/a b.ts" '],
])('the file %s is written %s', (path, written) => {
  expect(mentionInsertion({ kind: 'file', path, name: '', description: '' })).toBe(written);
});
