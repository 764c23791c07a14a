import type { ChatStatus } from '../../../../domain/chat-records.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import type { SessionState } from '../session-state.ts';

/** How a chat stands once its session has nothing more to do. */
export function sessionEnd(state: SessionState, awaitsUser: boolean): ChatStatus {
  if (state.stopped) return 'stopped';
  const id = state.order.findLast(each => state.messages.get(each)?.role === 'assistant');
  const answer = id === undefined ? undefined : state.messages.get(id);
  const error = answer?.role === 'assistant' ? answer.error : undefined;
  if (error && !wasAborted(error)) return 'error';
  return awaitsUser ? 'awaiting' : 'done';
}
