/** How decisions, and the agents that take them, are named on the screens. */
import type { DecisionRecord } from '../../domain/chats/chat-records.ts';
import { decisionTitle } from '../../domain/decisions/decision-rules.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { shortModelName } from '../../domain/models/model-choice.ts';
import type { ReasoningEffort } from '../../domain/tasks/task-settings.ts';
import { actionCodeText } from '../texts/permission-texts.ts';
import { chatTitleText } from '../texts/title-texts.ts';
import type { Translator } from '../texts/translator.ts';

export function decisionLabel(t: Translator, decision: Decision): string {
  const title = decisionTitle(decision);
  return decision.kind === 'permission' ? actionCodeText(t, title) : title;
}

export function recordLabel(t: Translator, { kind, title }: DecisionRecord): string {
  return kind === 'permission' ? actionCodeText(t, title) : title;
}

/** The chat as it was called when it asked: it may be gone by now. */
export function askingChatText(
  t: Translator,
  { chatTitle: title, chatTitleLabel }: Pick<Decision, 'chatTitle' | 'chatTitleLabel'>,
): string {
  return chatTitleText(t, { title, ...(chatTitleLabel && { titleLabel: chatTitleLabel }) });
}

/** "Opus · high". Without a model of its own an agent uses the task's. */
export function agentModelText(
  t: Translator,
  models: readonly { readonly id: string; readonly name: string }[],
  modelId: string | null,
  effort: ReasoningEffort | null,
): string {
  const model = models.find(({ id }) => id === modelId);
  const name = modelId ? shortModelName(model?.name ?? modelId) : t('decisions.taskModel');
  return effort ? `${name} · ${t(`reasoning.${effort}`).toLowerCase()}` : name;
}
