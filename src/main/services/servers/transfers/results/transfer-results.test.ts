import {
  existsSync,
  linkSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { killedAfterStep } from '../../../../../../test/support/killed-after-step.ts';
import {
  type Files,
  returnedResult,
  writeFiles,
} from '../../../../../../test/support/servers/returned-result.ts';
import { whileSwapped } from '../../../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { Store } from '../../../store/store.ts';
import { LocalTransferService } from '../local-transfer-service.ts';

const LINES = Array.from({ length: 20 }, (_, index) => `${index + 1}\n`);
const TEXT = LINES.join('');
const MINE = LINES.with(19, 'mine\n').join('');

/** In the folder by then, as it was published, as the task left it, and what the review says. */
const CASES: readonly (readonly [
  name: string,
  base: string | null,
  local: string | null,
  remote: string | null,
  verdict: string,
])[] = [
  ['changed-there', 'a', 'a', 'b', 'replace'],
  ['new-there', null, null, 'b', 'create'],
  ['gone-there', 'a', 'a', null, 'delete'],
  ['changed-here', 'a', 'b', 'a', 'unchanged'],
  ['changed-alike', 'a', 'b', 'b', 'unchanged'],
  ['changed-apart', TEXT, MINE, LINES.with(0, 'theirs\n').join(''), 'merge'],
  [
    'changed-in-one-line',
    TEXT,
    MINE,
    LINES.with(19, 'theirs\n').join(''),
    'overlapping-local-and-remote-changes',
  ],
  ['picture', 'a\0', 'b\0', 'c\0', 'binary-local-and-remote-changes'],
  ['gone-here', 'a', null, 'b', 'local-create-delete-or-rename-conflict'],
  ['new-on-both', null, 'a', 'b', 'local-create-delete-or-rename-conflict'],
  ['runs-there', 'x', 'y', '#!x', 'overlapping-local-and-remote-changes'],
  ['case', 'a', 'a', null, 'result-path-case-collision'],
  ['CASE', null, null, 'a', 'result-path-case-collision'],
  ['folder-there', 'a', 'a', null, 'delete'],
  ['folder-there/file', null, null, 'b', 'create'],
  ['folder-here/file', 'a', 'a', null, 'delete'],
  ['folder-here', null, null, 'b', 'local-folder-in-its-place'],
];
const filesOf = (at: 1 | 2 | 3): Files => Object.fromEntries(CASES.map(row => [row[0], row[at]]));

test('a review tells for each file what the result would do, and applying does just that', async () => {
  const { folder, transfers, grantId, source } = await returned(filesOf(1), filesOf(3));
  rmSync(join(folder, 'gone-here'));
  writeFiles(folder, filesOf(2));
  const before = stateOf(folder);
  const review = await transfers.results.stageResult(grantId, source);
  expect(
    Object.fromEntries(review.files.map(file => [file.path, file.reason ?? file.disposition])),
  ).toEqual(Object.fromEntries(CASES.map(row => [row[0], row[4]])));
  expect(stateOf(folder)).toEqual(before);

  const { results } = transfers;
  await expect(results.apply(review.id, ['picture'])).rejects.toThrow('result-file-not-applicable');
  const paths = review.files.flatMap(({ path, reason, disposition }) =>
    reason === null && disposition !== 'unchanged' ? [path] : [],
  );
  const { recoveryId, ...outcome } = await results.apply(review.id, paths);
  expect(outcome).toEqual({ applied: paths, conflicts: [] });
  const merged = LINES.with(0, 'theirs\n').with(19, 'mine\n').join('');
  expect(readFileSync(join(folder, 'changed-apart'), 'utf8')).toBe(merged);
  expect(existsSync(join(folder, 'gone-there'))).toBe(false);
  expect(readFileSync(join(folder, 'folder-there/file'), 'utf8')).toBe('b');
  await expect(results.apply(review.id, [])).rejects.toThrow('result-review-already-applied');

  expect(await results.recovery('server')).toEqual([{ id: recoveryId, state: 'complete', paths }]);
  expect(await results.recovery('other')).toEqual([]);
  writeFileSync(join(folder, 'changed-there'), 'newer');
  const back = await results.recover(recoveryId, paths.toReversed());
  expect(back.conflicts).toEqual(['folder-there', 'changed-there']);
  expect(stateOf(folder)).toMatchObject({
    'changed-there': 'newer 1',
    'changed-apart': `${MINE} 1`,
  });
});

test('a file that was changed since the review stays as it is, and the others come', async () => {
  const old = { a: 'a', b: 'b', c: 'c', d: 'd' };
  const { folder, transfers, grantId, source } = await returned(old, {
    a: 'A',
    b: 'B',
    c: 'C',
    d: 'D',
  });
  const review = await transfers.results.stageResult(grantId, source);
  writeFileSync(join(folder, 'a'), 'newer');
  rmSync(join(folder, 'b'));
  linkSync(join(folder, 'c'), join(temporaryFolder(), 'second-name'));
  const outcome = await transfers.results.apply(review.id, ['a', 'b', 'c', 'd']);
  expect(outcome).toMatchObject({ applied: ['d'], conflicts: ['a', 'b', 'c'] });
  expect(stateOf(folder)).toEqual({ a: 'newer 1', c: 'c 2', d: 'D 1' });
  expect(await transfers.results.recovery('server')).toMatchObject([
    { state: 'recovery-required' },
  ]);
});

test('a result of another copy, or one that arrives damaged, is refused', async () => {
  const { transfers, grantId, source } = await returned({ a: 'a' }, { a: 'b' });
  const { results } = transfers;
  const other = { ...source, baseDigest: '0'.repeat(64) };
  await expect(results.stageResult(grantId, other)).rejects.toThrow(
    'result-input-lineage-mismatch',
  );
  const damaged = { ...source, readBlock: async () => Buffer.from('c') };
  await expect(results.stageResult(grantId, damaged)).rejects.toThrow(
    'remote-result-block-mismatch',
  );
  transfers.revoke(grantId);
  await expect(results.stageResult(grantId, source)).rejects.toThrow(
    'local-transfer-grant-expired',
  );
});

test.each(['apply', 'recover'] as const)(
  'killed at every step of %s, each file can be put back',
  async operation => {
    const [old, next] = [{ 'a/changed': '#!a' }, { 'a/changed': 'b', 'new/file': 'c' }];
    const paths = Object.keys(next);
    let steps = 0;
    const tryStep = async (step: number) => {
      const opened = await returned(old, next);
      const { folder, profile, staging, transfers, grantId, source, store } = opened;
      const before = stateOf(folder);
      const { id } = await transfers.results.stageResult(grantId, source);
      const applied = operation === 'recover' ? await transfers.results.apply(id, paths) : null;
      store.close();
      const call = JSON.stringify([applied?.recoveryId ?? id, paths]).slice(1, -1);
      const isKilled = await killedAfterStep(
        step,
        `const { Store } = await import(${JSON.stringify(new URL('../../../store/store.ts', import.meta.url))});
        const { LocalTransferService } = await import(${JSON.stringify(new URL('../local-transfer-service.ts', import.meta.url))});
        const store = new Store(${JSON.stringify(profile)});
        await new LocalTransferService(store, ${JSON.stringify(staging)}).results.${operation}(${call});
        store.close();`,
      );
      const later = new Store(profile);
      try {
        const { results } = new LocalTransferService(later, staging);
        const [journal] = await results.recovery('server');
        if (journal) await results.recover(journal.id, paths);
        expect([step, stateOf(folder)]).toEqual([step, before]);
      } finally {
        later.close();
      }
      return isKilled;
    };
    const LANES = 4;
    while (
      (
        await Promise.all(Array.from({ length: LANES }, (_, lane) => tryStep(steps + lane + 1)))
      ).every(Boolean)
    ) {
      steps += LANES;
    }
    expect(steps).toBeGreaterThan(0);
  },
);

test('no link that takes the place of a folder leads a result out of it', async () => {
  const outside = temporaryFolder();
  const names = Array.from({ length: 60 }, (_, index) => `inner/${index}`);
  const [old, next] = ['old', 'new'].map(text =>
    Object.fromEntries(names.map(name => [name, text])),
  );
  const { folder, transfers, grantId, source } = await returned(old ?? {}, next ?? {});
  writeFiles(outside, Object.fromEntries(names.map(name => [name.slice('inner/'.length), 'old'])));
  const before = stateOf(outside);
  const { id } = await transfers.results.stageResult(grantId, source);
  await whileSwapped(join(folder, 'inner'), outside, async () => {
    const { recoveryId, applied } = await transfers.results.apply(id, names);
    await transfers.results.recover(recoveryId, applied);
  });
  expect(stateOf(outside)).toEqual(before);
  expect(readdirSync(outside)).toHaveLength(names.length);
});

async function returned(base: Files, remote: Files) {
  const [profile, staging, folder] = [temporaryFolder(), temporaryFolder(), temporaryFolder()];
  const store = new Store(profile);
  return {
    store,
    profile,
    staging,
    folder,
    ...(await returnedResult(store, staging, folder, base, remote)),
  };
}

/** The text of each file, with the number of its names; without those that are the application's own. */
function stateOf(folder: string): Record<string, string> {
  const state: Record<string, string> = {};
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' }).sort()) {
    const file = join(folder, name);
    if (name.includes('.tarn-') || !statSync(file).isFile()) continue;
    state[name] = `${readFileSync(file, 'utf8')} ${statSync(file).nlink}`;
  }
  return state;
}
