import type { ChatStatus } from '../../../../domain/chats/chat-records.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import { latestAnswer, type SessionState } from './session-state.ts';

/** How a chat stands once its session has nothing more to do. */
export function sessionEnd(state: SessionState, awaitsUser: boolean): ChatStatus {
  if (state.stopped) return 'stopped';
  const error = latestAnswer(state)?.error;
  if (error && !wasAborted(error)) return 'error';
  return awaitsUser ? 'awaiting' : 'done';
}
