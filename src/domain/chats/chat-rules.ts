/** What of a chat is shown, and what it says of itself. */
import { cutWithEllipsis, withoutTrailing } from '../../shared/plain-text.ts';
import type {
  ChatRecord,
  ChatStatus,
  MessagePart,
  MessageRecord,
  QuestionPart,
} from './chat-records.ts';

const RECAP_HEADLINE_MAX = 160;

export function isListed(chat: Pick<ChatRecord, 'archivedAt' | 'deletedAt'>): boolean {
  return !chat.archivedAt && !chat.deletedAt;
}

/** Whether the chat holds the environment in which agents work. */
export function isBusy(status: ChatStatus): boolean {
  return status === 'running' || status === 'awaiting';
}

export function isRunningAnswer(message: MessageRecord): boolean {
  return message.role === 'assistant' && message.status === 'running';
}

/** The messages that no undo took back. */
export function visibleMessages<Message extends { readonly id: string }>(
  messages: readonly Message[],
  revertedFrom: string | null | undefined,
): readonly Message[] {
  const end = revertedFrom ? messages.findIndex(message => message.id === revertedFrom) : -1;
  return end < 0 ? messages : messages.slice(0, end);
}

export function isOpenQuestion(part: MessagePart): part is QuestionPart {
  return part.type === 'question' && part.answers === null && !part.dismissed && !part.expired;
}

/** The first sentence of a recap. */
export function recapHeadline(recap: string, maximum = RECAP_HEADLINE_MAX): string {
  const text = recap.replace(/\s+/g, ' ').trim();
  const end = text.search(/[.!?…](?:\s|$)/);
  return cutWithEllipsis(end < 0 ? text : text.slice(0, end + 1), maximum);
}

/** Null when the newest answer has no recap: an older one would tell of something else. */
export function lastRecapHeadline(messages: readonly MessageRecord[]): string | null {
  const answer = messages.findLast(message => message.role === 'assistant');
  const recap = answer?.parts.findLast(part => part.type === 'recap');
  return recap ? recapHeadline(recap.recap) : null;
}

/**
 * Compares the texts alone, for pages, which can't ask the file system. Where access depends on
 * the answer, the main process has its own test.
 */
export function isSameOrInside(path: string, folder: string): boolean {
  if (path === '' || folder === '') return false;
  const [inner, outer] = [comparablePath(path), comparablePath(folder)];
  return inner === outer || inner.startsWith(`${outer}/`);
}

function comparablePath(path: string): string {
  const plain = withoutTrailing(path.replaceAll('\\', '/'), /\//);
  return /^[a-z]:/i.test(plain) ? plain.toLowerCase() : plain;
}

/** The local midnight with which the day `days` before that time began. */
export function midnightBefore(time: number, days: number): number {
  const date = new Date(time);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - days).getTime();
}

export function nextMidnight(time: number): number {
  return midnightBefore(time, -1);
}
