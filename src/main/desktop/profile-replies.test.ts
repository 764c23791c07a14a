import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../shared/emitter.ts';
import type { WindowEvent } from '../../shell/shell.ts';
import { ProfileReplies } from './profile-replies.ts';

const ID = '0f8fad5b-d9cb-469f-a165-70867728950e';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

interface Case {
  readonly id?: string;
  readonly closed?: boolean;
  readonly meanwhile?: (replies: ProfileReplies, window: ReturnType<typeof testWindow>) => void;
}

test.each<[string, Case, number]>([
  ['as soon as the page confirms', { id: ID, meanwhile: (all, own) => all.received(own, ID) }, 0],
  [
    'late when only another window confirms',
    { id: ID, meanwhile: all => all.received(testWindow(), ID) },
    2000,
  ],
  [
    'when the window closes',
    { id: ID, meanwhile: (_, own) => own.events.emit({ type: 'closed', lost: false }) },
    0,
  ],
  ['soon when the window had closed before', { id: ID, closed: true }, 50],
  ['soon when there is nothing to confirm', {}, 50],
])('a restart goes on %s', async (_, { id, closed, meanwhile }, milliseconds) => {
  const replies = new ProfileReplies();
  const window = testWindow(closed);
  const started = Date.now();
  const waited = replies
    .awaitReply({ window, profileReplyId: id })
    .then(() => Date.now() - started);
  meanwhile?.(replies, window);
  await vi.runAllTimersAsync();
  expect(await waited).toBe(milliseconds);
});

function testWindow(closed = false) {
  return { closed, events: new Emitter<WindowEvent>() };
}
