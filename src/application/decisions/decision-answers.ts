/** What the user can answer, and how an answer shows while it can be taken back. */

import type { PermissionDecision } from '../../domain/chats/message-parts.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';

/** For each question the chosen options, or the user's own words. */
export type QuestionAnswers = readonly (readonly string[])[];

export type DecisionAnswer =
  | { readonly kind: 'question'; readonly answers: QuestionAnswers }
  | { readonly kind: 'dismiss' }
  | { readonly kind: 'permission'; readonly decision: PermissionDecision };

export interface HeldDecision extends Pick<Decision, 'id' | 'chatTitle' | 'chatTitleLabel'> {
  readonly kind: 'answer' | 'dismiss' | 'allow' | 'reject';
  /** What was answered to a question. */
  readonly label: string;
}

export function heldDecision(decision: Decision, answer: DecisionAnswer): HeldDecision {
  const { id, chatTitle, chatTitleLabel } = decision;
  const held = { id, chatTitle, chatTitleLabel, label: '' };
  switch (answer.kind) {
    case 'question':
      return { ...held, kind: 'answer', label: answersText(answer.answers) };
    case 'dismiss':
      return { ...held, kind: 'dismiss' };
    case 'permission':
      return { ...held, kind: answer.decision === 'reject' ? 'reject' : 'allow' };
  }
}

export function answersText(answers: QuestionAnswers): string {
  return answers.map(chosen => chosen.join(', ')).join(' / ');
}
