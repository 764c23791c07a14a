/** A conversation as plain text, for an agent that wasn't there. */
import type { AssistantMessage, MessageRecord } from './chat-records.ts';

/** What the agent said, without its steps. */
function assistantWords({ parts }: Pick<AssistantMessage, 'parts'>): string {
  return parts
    .map(part => {
      if (part.type === 'text') return part.markdown.trim();
      return part.type === 'recap' ? part.recap.trim() : '';
    })
    .filter(words => words !== '')
    .join('\n');
}

/** The newest of what was said, where there is no room for all of it. */
export function transcriptTail(lines: readonly string[], maximum: number): string {
  const text = lines.join('\n\n');
  return text.length <= maximum ? text : `…\n${text.slice(-maximum)}`;
}

/** One line for each message that has words. */
export function transcriptLines(messages: readonly MessageRecord[]): readonly string[] {
  return messages.flatMap(message => {
    const isUser = message.role === 'user';
    const words = isUser ? message.text.trim() : assistantWords(message);
    return words === '' ? [] : `${isUser ? 'User' : 'Agent'}: ${words}`;
  });
}
