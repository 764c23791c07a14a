/** A chat as a document that any Markdown viewer shows, with what the agent did folded between its words. */
import type { MessageRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import { FILE_NAME_CHARS, safeFileName } from '../../../domain/files/file-names.ts';
import { uiLocale } from '../../texts/language-forms.ts';
import type { Translator } from '../../texts/translator.ts';
import { assistantToMarkdown } from './assistant-markdown.ts';
import { oneLine } from './markdown-pieces.ts';

export interface ChatDocument {
  readonly name: string;
  readonly text: string;
}

export function chatDocument(
  t: Translator,
  title: string,
  messages: readonly MessageRecord[],
): ChatDocument {
  const exportedAt = new Date().toLocaleString(uiLocale(t.language));
  return {
    name: chatExportFileName(title),
    text: chatToMarkdown(t, title, messages, exportedAt),
  };
}

export function chatToMarkdown(
  t: Translator,
  title: string,
  messages: readonly MessageRecord[],
  exportedAt: string,
): string {
  const blocks = [
    `# ${oneLine(title)}`,
    `_${t('export.exported')} ${exportedAt}_`,
    ...messages.flatMap(message => {
      if (message.role === 'user') return userToMarkdown(t, message);
      const body = assistantToMarkdown(t, message);
      return body === '' ? [] : `## ${t('chat.agent')}\n\n${body}`;
    }),
  ];
  return `${blocks.join('\n\n')}\n`;
}

export function chatExportFileName(title: string): string {
  const extension = '.md';
  const room = { maxChars: FILE_NAME_CHARS, affixBytes: extension.length };
  return safeFileName(title, 'chat', room) + extension;
}

function userToMarkdown(
  t: Translator,
  { compaction, text, attachments }: UserMessage,
): readonly string[] {
  if (compaction) return [`---\n\n_${t('chat.compacted')}_\n\n---`];
  if (text.trim() === '' && attachments.length === 0) return [];
  const names = attachments.map(({ name }) => name).join(', ');
  return [
    `## ${t('chat.you')}`,
    text.trim(),
    ...(names === '' ? [] : [`${t('export.attachments')}: ${names}`]),
  ];
}
