import type { DecisionRecord } from '../chats/chat-records.ts';
import type { PermissionPart, QuestionPart } from '../chats/message-parts.ts';
import { decisionTitle } from './decision-rules.ts';
import type { Decision } from './decisions.ts';

type Outcome = Pick<DecisionRecord, 'outcome' | 'answer' | 'by' | 'permission'>;

const USER = { kind: 'user' } as const;

/** What is remembered of a decision. `part` is what it became; null when that isn't known. */
export function decisionRecord(
  decision: Decision,
  part: QuestionPart | PermissionPart | null,
): DecisionRecord {
  const { id, chatId, chatTitle, chatTitleLabel, folder, kind, askedAt } = decision;
  const outcome = outcomeOf(part);
  const reason = decision.kind === 'question' && decision.delegation?.reason;
  return {
    id,
    chatId,
    chatTitle,
    chatTitleLabel,
    folder,
    kind,
    title: decisionTitle(decision),
    askedAt,
    endedAt: Date.now(),
    ...outcome,
    ...(outcome.by?.kind === 'agent' && reason && { reason }),
  };
}

function outcomeOf(part: QuestionPart | PermissionPart | null): Outcome {
  if (part?.type === 'question' && part.answers) {
    const answer = part.answers.map(choices => choices.join(', '));
    return { outcome: 'answered', answer, by: part.answeredBy ?? USER };
  }
  if (part?.type === 'question' && part.dismissed) {
    return { outcome: 'dismissed', answer: [], by: part.answeredBy ?? USER };
  }
  if (part?.type === 'permission' && part.decision) {
    return { outcome: 'answered', answer: [], by: USER, permission: part.decision };
  }
  return { outcome: 'expired', answer: [], by: null };
}
