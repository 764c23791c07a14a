import { beforeEach, expect, test, vi } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import type { CloudQuote } from '../../domain/servers/cloud-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { INITIAL_APP_STATE } from '../app/app-state.ts';
import { AppStore } from '../app/app-store.ts';
import { CloudActionQuotes, type PendingCloudAction } from './cloud-action-quotes.ts';

const IN_CLOUD = { kind: 'remote', connectionId: 'cloud', directory: '/workspace' } as const;
const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

function quote(changes: Partial<CloudQuote> = {}): CloudQuote {
  const micros = { computeMicros: 2_000_000, storageMicros: 500_000, totalMicros: 2_500_000 };
  const expiresAt = Date.now() + MINUTE;
  return { ref: 'cq_1', taskScopeId: 'scope', currency: 'RUB', ...micros, expiresAt, ...changes };
}

/** `quotes` are the answers of the main process, in turn. */
function cloudActions(...quotes: readonly (CloudQuote | null)[]) {
  const answers = [...quotes];
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget: IN_CLOUD };
  const chats = [chat('here'), chat('there', { settings })];
  const run = vi.fn(async () => true);
  const approveCloudQuote = vi.fn(async () => {});
  const actions = new CloudActionQuotes({
    store: new AppStore({ ...INITIAL_APP_STATE, chats }),
    servers: { quoteCloudAction: async () => answers.shift() ?? null, approveCloudQuote },
    run,
  });
  const prepare = async () => (await actions.prepare('there', 'fork', 'm')) as PendingCloudAction;
  return { actions, prepare, run, approveCloudQuote };
}

test.each([
  ['on this computer', 'here', quote()],
  ['on a server of the user', 'there', null],
])('a chat %s is copied at once', async (_, chatId, answer) => {
  const { actions, run, approveCloudQuote } = cloudActions(answer);
  expect(await actions.prepare(chatId, 'duplicate')).toBeNull();
  expect(run).toHaveBeenCalledOnce();
  expect(approveCloudQuote).not.toHaveBeenCalled();
});

test('a price is agreed to once, however often the copy is tried', async () => {
  const { actions, prepare, run, approveCloudQuote } = cloudActions(quote());
  const pending = await prepare();
  expect(run).not.toHaveBeenCalled();
  run.mockResolvedValueOnce(false);
  expect(await Promise.all([actions.confirm(pending), actions.confirm(pending)])).toEqual([
    false,
    false,
  ]);
  expect(run).toHaveBeenCalledOnce();
  expect(await actions.confirm(pending)).toBe(true);
  expect(approveCloudQuote).toHaveBeenCalledOnce();
  // The chat is there: nothing makes a second one.
  expect(await actions.confirm(pending)).toBe(false);
  expect(run).toHaveBeenCalledTimes(2);
});

test('an expired price starts nothing until it is renewed for the same work', async () => {
  const later = (changes = {}) => quote({ expiresAt: Date.now() + 3 * MINUTE, ...changes });
  const answers = [quote(), later({ taskScopeId: 'other' }), later({ ref: 'cq_2' })];
  const { actions, prepare, run, approveCloudQuote } = cloudActions(...answers);
  const pending = await prepare();
  await expect(actions.renew(pending)).rejects.toThrow('remote-cloud-quote-renew-failed');
  vi.advanceTimersByTime(MINUTE);
  expect(await actions.confirm(pending)).toBe(false);
  await expect(actions.renew(pending)).rejects.toThrow('remote-cloud-quote-renew-failed');
  const renewed = await actions.renew(pending);
  expect([await actions.confirm(pending), run.mock.calls.length]).toEqual([false, 0]);
  expect(await actions.confirm(renewed)).toBe(true);
  expect(approveCloudQuote.mock.calls).toEqual([['cq_2']]);
});
