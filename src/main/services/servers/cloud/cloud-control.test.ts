import { expect, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import type { Store } from '../../store/store.ts';
import { CloudControl } from './cloud-control.ts';

const ID = 'a'.repeat(24);
const TASK = { connectionId: ID, projectId: 'p_1', taskMicros: 100 };
const MINUTE_MS = 60_000;

interface Quote {
  readonly computeMicros: number;
  readonly storageMicros: number;
  readonly totalMicros: number;
  readonly lasts: number;
}

/** A region that quotes the whole budget for ten minutes, and keeps what it was asked. */
function region(store: Store = openedStore().store) {
  const asked: unknown[] = [];
  const answer = {
    quote: {} as Partial<Quote>,
    /** Happens while the region thinks about a quote. */
    meanwhile: () => {},
  };
  const control = new CloudControl(store, {
    get: () => ({ kind: 'cloud' }),
    projects: async () => [{ id: 'p_1' }],
    async requestControl(_, path, init) {
      expect(path).toBe('/v1/cloud/quote');
      asked.push(JSON.parse(String(init?.body)));
      const { lasts = 10 * MINUTE_MS, ...amounts } = answer.quote;
      answer.meanwhile();
      return {
        quoteId: `quote-${asked.length}`,
        expiresAt: Date.now() + lasts,
        profile: {},
        computeMicros: 60,
        storageMicros: 40,
        totalMicros: 100,
        ...amounts,
      };
    },
  });
  return { control, asked, answer };
}

test.each<[string, Partial<Quote>]>([
  ['one micro over the budget', { storageMicros: 41, totalMicros: 101 }],
  ['a total that hides a part', { storageMicros: 41 }],
  ['one that has ended', { lasts: -1 }],
  ['one that lasts longer than a quarter of an hour', { lasts: 16 * MINUTE_MS }],
])('refuses %s, and keeps nothing of the task', async (_, quote) => {
  const { store } = openedStore();
  const { control, answer } = region(store);
  answer.quote = quote;
  await expect(control.quote(TASK)).rejects.toThrow('remote-cloud-quote-outside-budget');
  expect(store.getSetting('remoteCloudTaskScopes', null)).toBe(null);
  answer.quote = {};
  expect(await control.quote(TASK)).toMatchObject({ totalMicros: 100, currency: 'RUB' });
});

test('an environment is paid for only within the very budget that the user agreed to', async () => {
  const { store } = openedStore();
  const { control, asked } = region(store);
  const { ref, taskScopeId } = await control.quote({ ...TASK, dailyMicros: 100 });
  const task = { ...TASK, taskScopeId, dailyMicros: 100 };
  const review = 'remote-cloud-budget-review-required';
  await expect(control.allocation(task, 'r_1')).rejects.toThrow(review);
  control.approve(ref);
  const other = control.allocation({ ...task, dailyMicros: 200 }, 'r_1');
  await expect(other).rejects.toThrow(review);
  const below = control.quote({ ...TASK, dailyMicros: 99 });
  await expect(below).rejects.toThrow('remote-cloud-day-cap-below-task');

  const allocated = await control.allocation(task, 'r_1');
  const cloudBudget = { currency: 'RUB', taskMicros: 100, dailyMicros: 100 };
  expect(allocated).toEqual({
    taskScopeId,
    quoteId: 'quote-1',
    profileId: 'standard',
    cloudBudget,
  });
  expect(asked).toEqual([{ profileId: 'standard', taskScopeId, budget: cloudBudget }]);

  // All of it outlives the process, but for the quote.
  const later = region(store).control;
  const again = later.allocation(task, 'r_2');
  await expect(again).rejects.toThrow('remote-cloud-task-scope-already-used');
  expect(await later.allocation(task, 'r_1')).toMatchObject({ taskScopeId });
  expect(await later.allocation(task, 'r_2', taskScopeId)).toMatchObject({ taskScopeId });
  const elsewhere = later.allocation({ ...task, projectId: 'p_2' }, 'r_1');
  await expect(elsewhere).rejects.toThrow('remote-cloud-task-scope-mismatch');
});

test('a region that is removed while it thinks leaves nothing behind', async () => {
  const { store } = openedStore();
  const { control, answer } = region(store);
  const { ref } = await control.quote(TASK);
  control.approve(ref);
  answer.meanwhile = () => control.forgetConnection(ID);
  await expect(control.quote(TASK)).rejects.toThrow('remote-operation-cancelled');
  expect(() => control.approve(ref)).toThrow('remote-cloud-quote-expired');
  for (const key of ['remoteCloudTaskScopes', 'remoteCloudConsents']) {
    expect(store.getSetting(key, null)).toEqual({});
  }
});

test('no consent counts once it is unclear what it was for', async () => {
  const { store } = openedStore();
  const { control } = region(store);
  const { ref, taskScopeId } = await control.quote(TASK);
  control.approve(ref);
  store.setSetting('remoteCloudTaskClaims', { [taskScopeId]: 7 });
  const later = region(store).control;
  expect(store.getSetting('remoteCloudTaskClaimsQuarantine', null)).toEqual({ [taskScopeId]: 7 });
  later.registerTask(ID, 'p_1', taskScopeId);
  const allocation = later.allocation({ ...TASK, taskScopeId }, 'r_1');
  await expect(allocation).rejects.toThrow('remote-cloud-budget-review-required');
});
