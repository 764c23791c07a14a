import { expect, test } from 'vitest';
import { newChatId } from './chat-ids.ts';

test('a request to start a chat names it, when it has the form of one', () => {
  const request = `chat_req_${'0a'.repeat(16)}`;
  expect(newChatId(request)).toBe(request);
  for (const other of [undefined, request.toUpperCase(), `${request}0`, `${request}\n`]) {
    expect(newChatId(other)).toMatch(/^chat_[0-9a-f]{16}$/);
  }
});
