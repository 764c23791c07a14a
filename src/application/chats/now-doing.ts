/** What the agent does right now, as its answer so far tells. */
import type { MessageRecord } from '../../domain/chats/chat-records.ts';
import type { ToolKind, ToolPart } from '../../domain/chats/message-parts.ts';

export interface NowDoing {
  readonly kind: 'thinking' | 'answering' | ToolKind;
  /** The step that runs, for the kind of a tool. */
  readonly step?: ToolPart;
  /** When the user has asked for it. */
  readonly startedAt: number;
}

export function nowDoing(messages: readonly MessageRecord[], shownSince: number): NowDoing {
  const asked = messages.findLast(({ role }) => role === 'user');
  const startedAt = asked?.createdAt ?? messages[0]?.createdAt ?? shownSince;
  const answer = messages.at(-1);
  let hasFinishedStep = false;
  for (const part of answer?.role === 'assistant' ? answer.parts.toReversed() : []) {
    if (part.type === 'tool') {
      const isAtWork = part.status === 'running' || part.status === 'pending';
      if (isAtWork) return { kind: part.kind, step: part, startedAt };
      hasFinishedStep = true;
    } else if (part.type === 'text' || part.type === 'reasoning') {
      const isAnswering = part.type === 'text' && part.streaming && !hasFinishedStep;
      return { kind: isAnswering ? 'answering' : 'thinking', startedAt };
    }
  }
  return { kind: 'thinking', startedAt };
}
