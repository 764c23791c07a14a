/** Titles that the main process stores without a language. */
import type { ChatRecord } from '../../domain/chat-records.ts';
import { derivedChatTitleLabel, isUntitled } from '../../domain/chat-titles.ts';
import { hasTextKey, type Translator } from './translator.ts';

export function chatTitleText(
  t: Translator,
  chat: string | Pick<ChatRecord, 'title' | 'titleLabel'>,
): string {
  if (isUntitled(chat)) return t('common.untitled');
  if (typeof chat === 'string') return chat;
  const label = derivedChatTitleLabel(chat);
  if (!label) return chat.title;
  const origin = label.sourceUntitled ? t('common.untitled') : label.source;
  return [...(label.sourceSuffixes ?? []), label.kind].reduce(
    (source, step) => t(`common.chatTitle.${step}`, { source }),
    origin,
  );
}

export interface TitledToolStep {
  readonly title: string;
  readonly titleLabel?: { readonly code: string; readonly value?: string };
}

export function toolTitleText(t: Translator, step: TitledToolStep): string {
  const key = `chat.toolTitle.${step.titleLabel?.code}`;
  return hasTextKey(key) ? t(key, { value: step.titleLabel?.value ?? '' }) : step.title;
}
