/** The checks of what the user does in a chat beside sending messages. */
import { ANSWER_MAX, QUESTION_GROUPS_MAX } from '../../../domain/chats/message-limits.ts';
import { fail, filledText, integer, oneOf, str } from './ipc-validate.ts';

const LAST_QUEUE_INDEX = 999;
const GROUP_ANSWERS_MAX = 20;
const QUERY_MAX = 200;

export function queueIndex(value: unknown): number {
  return integer(value, 0, LAST_QUEUE_INDEX, 'queue index');
}

/** The answer to a permission request: for this time, for the whole chat, or no. */
export function decision(value: unknown): 'once' | 'chat' | 'reject' {
  return oneOf(value, ['once', 'chat', 'reject'], 'decision');
}

/** One group of answers for each question that the agent asked. */
export function questionAnswers(value: unknown): readonly (readonly string[])[] {
  return filledList(value, QUESTION_GROUPS_MAX, 'answers').map(group =>
    filledList(group, GROUP_ANSWERS_MAX, 'answer').map(answer =>
      filledText(answer, 'answer', ANSWER_MAX),
    ),
  );
}

function filledList(value: unknown, limit: number, name: string): readonly unknown[] {
  const isFilled = Array.isArray(value) && value.length > 0 && value.length <= limit;
  return isFilled ? value : fail(name);
}

export function searchQuery(value: unknown): string {
  return str(value, 'query', QUERY_MAX).trim();
}
