import type { SessionHistory } from './feed-turns.ts';

/**
 * A summary of the conversation that was cut off: the ids of the request for it and of what there is of
 * it. The engine would make up for it first, and take that for the answer to the next message.
 */
export function openSummary({ order, messages, parts }: SessionHistory): readonly string[] {
  const finished = order.findLastIndex(id => {
    const message = messages.get(id);
    return message?.role === 'assistant' && Boolean(message.finish);
  });
  const open = order.slice(finished + 1);
  const isRequest = (id: string) => parts.get(id)?.some(({ type }) => type === 'compaction');
  if (!open.some(isRequest)) return [];
  return open.filter(id => isRequest(id) || messages.get(id)?.summary === true);
}
