import { expect, test } from 'vitest';
import type { RepositoryChanges } from '../../domain/git/repository-changes.ts';
import { TurnGitChanges } from './turn-git-changes.ts';

const ROOTS = [
  { path: '/work', name: 'work' },
  { path: '/notes', name: 'notes' },
];

function changed(path: string): RepositoryChanges {
  const change = { path, status: 'modified', additions: 1, deletions: 0, binary: false } as const;
  return { root: '/work', branch: 'main', truncated: false, changes: [change] };
}

test('the last turn that was read is shown, however late an earlier one answers', async () => {
  const answers: ((changes: RepositoryChanges) => void)[] = [];
  const turns = new TurnGitChanges(folder =>
    folder === '/notes' ? Promise.reject(new Error('no')) : new Promise(give => answers.push(give)),
  );
  const first = turns.read(ROOTS, 'one');
  expect(turns.read(ROOTS, 'one')).toBe(first);
  const second = turns.read(ROOTS, 'two');
  answers[1]?.(changed('second'));
  await second;
  answers[0]?.(changed('first'));
  await first;
  expect(turns.last(ROOTS)?.files.map(({ label }) => label)).toEqual(['second']);
  expect(answers).toHaveLength(2);
});
