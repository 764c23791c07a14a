/** What is shown and stored of a subagent. */
import type { MessageRecord, SubagentRecord } from '../../../../domain/chats/chat-records.ts';
import { firstLine } from '../../../../shared/plain-text.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import { latestAnswer, type SessionState } from '../sessions/session-state.ts';

/** Notes in the state when the subagent has ended. Null for a chat's own session. */
export function subagentRecord(
  id: string,
  state: SessionState,
  messages: readonly MessageRecord[],
): SubagentRecord | null {
  if (!state.subagent) return null;
  const { title, agent, startedAt } = state.subagent;
  const last = messages.at(-1);
  const wasInterrupted = last?.role === 'assistant' && last.interrupted === true;
  const status = wasInterrupted ? 'stopped' : subagentStatus(state);
  const endedAt =
    status === 'running'
      ? null
      : (latestAnswer(state)?.time.completed ?? state.subagent.endedAt ?? Date.now());
  state.subagent = { ...state.subagent, endedAt };
  const request = messages.find(message => message.role === 'user');
  return {
    id,
    title: title || firstLine(request?.text ?? ''),
    agent,
    status,
    startedAt,
    endedAt,
    messages,
  };
}

type Seen = Pick<SessionState, 'stopped' | 'busy' | 'order' | 'messages'>;

function subagentStatus(state: Seen): SubagentRecord['status'] {
  const answer = latestAnswer(state);
  const unfinished = answer !== undefined && !answer.time.completed && !answer.error;
  if (!state.stopped && (state.busy || unfinished)) return 'running';
  if (answer?.error) return state.stopped || wasAborted(answer.error) ? 'stopped' : 'error';
  return state.stopped ? 'stopped' : 'done';
}
