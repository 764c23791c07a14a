/** How a conversation that was just loaded meets what the window already shows of it. */
import type { MessageRecord, UserMessage } from './chat-records.ts';

/** What changed while the list was loading is newer than the list. */
export function keepStreamedItems<Item extends { readonly id: string }>(
  loaded: readonly Item[],
  current: readonly Item[],
  streamedIds: ReadonlySet<string>,
): readonly Item[] {
  if (streamedIds.size === 0) return loaded;
  const streamed = new Map(
    current.filter(({ id }) => streamedIds.has(id)).map(item => [item.id, item]),
  );
  const loadedIds = new Set(loaded.map(({ id }) => id));
  return [
    ...loaded.map(item => streamed.get(item.id) ?? item),
    ...[...streamed.values()].filter(({ id }) => !loadedIds.has(id)),
  ];
}

/**
 * Some histories have lost the user's words. They are taken from what the window still knows: the
 * message of the same id, or the one at the same place among the user's messages.
 */
export function repairBlankUserMessages(
  history: readonly MessageRecord[],
  previous: readonly MessageRecord[],
  fallbackByPosition: boolean,
): readonly MessageRecord[] {
  const ids = new Set(history.map(({ id }) => id));
  const known = previous.filter(isUserText).filter(message => !isBlankUserMessage(message));
  const knownById = new Map(known.map(message => [message.id, message]));
  let position = -1;
  return history.flatMap((message): readonly MessageRecord[] => {
    if (!isUserText(message)) return [message];
    position += 1;
    if (!isBlankUserMessage(message)) return [message];
    const found = knownById.get(message.id) ?? (fallbackByPosition ? known[position] : undefined);
    return found && (found.id === message.id || !ids.has(found.id)) ? [found] : [];
  });
}

export function isBlankUserMessage(message: MessageRecord): boolean {
  return isUserText(message) && message.text === '' && message.attachments.length === 0;
}

/** What the composer can recall, the newest first. */
export function userTextHistory(messages: readonly MessageRecord[]): readonly string[] {
  const texts = messages
    .filter(isUserText)
    .map(({ text }) => text)
    .filter(text => text.trim() !== '');
  return texts.toReversed().filter((text, index, all) => text !== all[index - 1]);
}

/** Null when it isn't known: nothing was answered yet, or not since the context was summed up. */
export function lastContextTokens(messages: readonly MessageRecord[]): number | null {
  const last = messages.findLast(
    message =>
      (message.role === 'user' && message.compaction !== undefined) ||
      (message.role === 'assistant' && message.contextTokens !== undefined),
  );
  return last?.role === 'assistant' ? (last.contextTokens ?? null) : null;
}

/** Not the mark of a compaction. */
export function isUserText(message: MessageRecord): message is UserMessage {
  return message.role === 'user' && message.compaction === undefined;
}
