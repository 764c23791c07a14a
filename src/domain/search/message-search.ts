/** What a search for words in messages looks at, and what it shows of them. */
import type { MessageRecord } from '../chats/chat-records.ts';

export const SEARCH_QUERY_MAX = 200;
export const SEARCH_RESULTS_MAX = 50;
export const SEARCH_HITS_PER_CHAT = 5;
/** Characters that a snippet shows on either side of what was searched for. */
const SEARCH_SNIPPET_SIDE = 60;

export interface MessageSearchHit {
  readonly chatId: string;
  readonly messageId: string;
  readonly role: MessageRecord['role'];
  readonly snippet: string;
}

/** What people read of a message, in one line; what the agent thought or did is not searched. */
export function searchableText(message: MessageRecord): string {
  return textsOf(message).join('\n').replaceAll(/\s+/g, ' ').trim();
}

/** Records of earlier versions may lack a text or the parts. */
function textsOf(message: MessageRecord): readonly (string | undefined)[] {
  if (message.role === 'user') return [message.text];
  return (message.parts ?? []).map(part => {
    if (part.type === 'text') return part.markdown;
    return part.type === 'recap' ? part.recap : '';
  });
}

/** The surroundings of the first place where the text says what was searched for, in any case. */
export function snippetOf(text: string, query: string): string {
  // Lower-casing both would be simpler, but makes "İ" longer and moves what comes after it.
  const hit = new RegExp(RegExp.escape(query), 'iu').exec(text);
  if (!hit) return text.slice(0, characterStart(text, 2 * SEARCH_SNIPPET_SIDE));
  const start = characterStart(text, Math.max(0, hit.index - SEARCH_SNIPPET_SIDE));
  const end = characterStart(text, hit.index + hit[0].length + SEARCH_SNIPPET_SIDE);
  return `${start > 0 ? '…' : ''}${text.slice(start, end)}${end < text.length ? '…' : ''}`;
}

/** An emoji takes two places in a text: a cut between them would leave half of it. */
function characterStart(text: string, index: number): number {
  return (text.codePointAt(index - 1) ?? 0) > 0xffff ? index - 1 : index;
}
