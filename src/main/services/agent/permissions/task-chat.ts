import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import type { AgentContext } from '../agent-context.ts';
import { settingsKey } from '../environment/settings-keys.ts';

/** Null when the chat was put away, or is gone. */
export function listedChat(context: AgentContext, chatId: string): ChatRecord | null {
  const chat = context.chat(chatId);
  return chat && isListed(chat) ? chat : null;
}

export function requireChat(context: AgentContext, chatId: string): ChatRecord {
  const chat = listedChat(context, chatId);
  if (!chat) throw new Error('task-not-found');
  return chat;
}

/** The chat's own session: only there can a card be shown. */
export function requireSession(context: AgentContext, chatId: string): string {
  const sid = context.chatToSession.get(chatId) ?? context.options.store.sessionIdOf(chatId);
  if (!sid) throw new Error('task-has-no-agent-session');
  if (!context.sessions.has(sid)) throw new Error('task-session-not-loaded');
  return sid;
}

/** An answer for the whole chat holds only while this stays. */
export function chatSettingsKey(context: AgentContext, chatId: string): string | null {
  const chat = context.chat(chatId);
  return chat && settingsKey(chat.settings);
}
