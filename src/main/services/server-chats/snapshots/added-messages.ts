/** Messages of a feed that its session doesn't have: what still waits to be sent, and why nothing came. */
import { parseAttachmentsNote } from '../../../../domain/chats/attachments-note.ts';
import type {
  AssistantMessage,
  MessageAttachment,
  MessageRecord,
  UserMessage,
} from '../../../../domain/chats/chat-records.ts';
import { isImageName } from '../../../../shared/attachments.ts';
import { STOPPED_BEFORE, type WaitingPrompt } from '../journal-records.ts';

/** How far the clock of a server may be behind ours. */
const CLOCK_TOLERANCE_MS = 60_000;

/** Why there is no answer to a message: the server refused it, says nothing of it, or failed at once. */
const REPLIES = { refused: 'refused_', unconfirmed: 'delivery_', failed: 'failed_' } as const;

export interface MissingReply {
  readonly kind: keyof typeof REPLIES;
  readonly messageId: string;
  readonly createdAt: number;
  readonly modelId: string;
  readonly error: string;
}

export function missingReply(reply: MissingReply): AssistantMessage {
  const { kind, messageId, createdAt, modelId, error } = reply;
  return {
    id: REPLIES[kind] + messageId,
    role: 'assistant',
    createdAt,
    modelId,
    parts: [],
    status: 'error',
    usage: null,
    error,
  };
}

/** With what the server failed at the message, as the feed says it. */
export function failureOf(messageId: string, feed: readonly MessageRecord[]): string | undefined {
  const reply = feed.find(({ id }) => id === REPLIES.failed + messageId);
  return reply?.role === 'assistant' ? (reply.error ?? undefined) : undefined;
}

/** Behind a message that got no answer stays the reason. */
export function withFailures(
  feed: readonly MessageRecord[],
  failures: readonly MessageRecord[],
): readonly MessageRecord[] {
  const byId = new Map(failures.map(failure => [failure.id, failure]));
  return feed.flatMap((message, place) => {
    const failure = byId.get(REPLIES.failed + message.id);
    return failure && feed[place + 1]?.role !== 'assistant' ? [message, failure] : [message];
  });
}

/** Whether it tells of the newest message only, until that is settled. */
export function isPassing({ id }: MessageRecord): boolean {
  return [REPLIES.refused, REPLIES.unconfirmed].some(prefix => id.startsWith(prefix));
}

/** Without the words that got through just before the application ended. */
export function stillUnsent(
  prompt: WaitingPrompt | undefined,
  feed: readonly MessageRecord[],
): WaitingPrompt | undefined {
  if (prompt?.failed !== STOPPED_BEFORE) return prompt;
  const since = prompt.createdAt - CLOCK_TOLERANCE_MS;
  const arrived = new Set(
    feed.flatMap(one => (one.role === 'user' && one.createdAt >= since ? one.text : [])),
  );
  const parts = prompt.parts.filter(part => part.type !== 'text' || !arrived.has(part.text));
  return parts.length > 0 ? { ...prompt, parts } : undefined;
}

/** The message of the user's as it will be in the session. */
export function waitingUserMessage({ messageId, createdAt, parts }: WaitingPrompt): UserMessage {
  const texts = parts.filter(part => part.type === 'text');
  const noted = texts.filter(({ synthetic }) => synthetic).flatMap(({ text }) => notedFiles(text));
  const names = new Set(noted.map(({ name }) => name));
  const others = parts.flatMap((part, index): MessageAttachment[] => {
    if (part.type !== 'file' || names.has(part.filename)) return [];
    const kind = part.mime.startsWith('image/') ? 'image' : 'file';
    const size = dataSize(part.url);
    return [{ id: `queued_file_${index}`, name: part.filename, kind, size }];
  });
  return {
    id: messageId,
    role: 'user',
    createdAt,
    text: texts
      .filter(({ synthetic }) => !synthetic)
      .map(({ text }) => text)
      .join('\n'),
    attachments: [...noted, ...others],
  };
}

function notedFiles(note: string): readonly MessageAttachment[] {
  return (parseAttachmentsNote(note) ?? []).map(({ name, size }, index) => ({
    id: `queued_note_${index}`,
    name,
    kind: isImageName(name) ? 'image' : 'file',
    size,
    path: null,
  }));
}

/** Of what the data address holds in Base64, without decoding it. */
function dataSize(url: string): number {
  return Buffer.byteLength(url.slice(url.indexOf(',') + 1), 'base64');
}
