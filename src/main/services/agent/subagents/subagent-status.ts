import type { SubagentRecord } from '../../../../domain/chats/chat-records.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import { latestAnswer, type SessionState } from '../sessions/session-state.ts';

type Seen = Pick<SessionState, 'stopped' | 'busy' | 'order' | 'messages'>;

export function subagentStatus(state: Seen): SubagentRecord['status'] {
  const answer = latestAnswer(state);
  const unfinished = answer !== undefined && !answer.time.completed && !answer.error;
  if (!state.stopped && (state.busy || unfinished)) return 'running';
  if (answer?.error) return state.stopped || wasAborted(answer.error) ? 'stopped' : 'error';
  return state.stopped ? 'stopped' : 'done';
}
