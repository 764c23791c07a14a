/** Titles that the main process stores without a language. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { derivedChatTitleLabel, isUntitled } from '../../domain/chats/chat-titles.ts';
import type { ToolPart } from '../../domain/chats/message-parts.ts';
import { hasTextKey, type Translator } from './translator.ts';

const FINISHED = /\.finished$/;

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
  readonly status?: ToolPart['status'];
  readonly titleLabel?: { readonly code: string; readonly value?: string };
}

export function toolTitleText(t: Translator, step: TitledToolStep): string {
  const key = `chat.toolTitle.${step.titleLabel?.code}`;
  const params = { value: step.titleLabel?.value ?? '' };
  // A step that failed is labelled like one that went well: "Created report.md".
  if (step.status === 'error' && FINISHED.test(key)) {
    const failed = key.replace(FINISHED, '.failed');
    if (hasTextKey(failed)) return t(failed, params);
    const tried = key.replace(FINISHED, '.active');
    if (hasTextKey(tried)) return t('chat.step.failedTitle', { title: t(tried, params) });
  }
  return hasTextKey(key) ? t(key, params) : step.title;
}
