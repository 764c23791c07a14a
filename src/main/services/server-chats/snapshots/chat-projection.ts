/** What the list of chats shows of a chat on a server. */
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { titleFromTask, UNTITLED_CHAT } from '../../../../domain/chats/chat-titles.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { HistoryRow } from '../../servers/session-history/session-history.ts';
import { SCHEDULE_MARKER, type ServerSession } from '../agent-protocol.ts';

/** `before` is the chat as it was when the server was asked. */
export function titleOf(
  chat: ChatRecord,
  before: ChatRecord,
  session: ServerSession,
  rows: readonly HistoryRow[],
): string {
  const isGivenHere = chat.forkSource !== undefined || chat.title !== before.title;
  if (isGivenHere || SCHEDULE_MARKER.test(session.title)) return chat.title;
  const isUntouched = !chat.titleLabel && chat.title === UNTITLED_CHAT;
  if (session.title !== UNTITLED_CHAT || isUntouched) return redactSecrets(session.title);
  const request = rows.find(({ info }) => info.role === 'user');
  const text = request?.parts
    .filter(part => part.type === 'text')
    .find(part => part.synthetic !== true && part.text.trim() !== '');
  return text ? redactSecrets(titleFromTask(text.text, chat.title)) : chat.title;
}
