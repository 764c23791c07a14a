import type { SubagentRecord } from '../../../domain/chat-records.ts';
import type { EngineAssistantMessage } from '../opencode/engine-records.ts';
import { wasAborted } from '../opencode/mapping/error-text.ts';
import type { SessionState } from './session-state.ts';

type Seen = Pick<SessionState, 'stopped' | 'busy' | 'order' | 'messages'>;

export function subagentStatus(state: Seen): SubagentRecord['status'] {
  const answer = latestAnswer(state);
  const unfinished = answer !== undefined && !answer.time.completed && !answer.error;
  if (!state.stopped && (state.busy || unfinished)) return 'running';
  if (answer?.error) return state.stopped || wasAborted(answer.error) ? 'stopped' : 'error';
  return state.stopped ? 'stopped' : 'done';
}

function latestAnswer({ order, messages }: Seen): EngineAssistantMessage | undefined {
  for (const id of order.toReversed()) {
    const message = messages.get(id);
    if (message?.role === 'assistant') return message;
  }
  return undefined;
}
