import { expect, test } from 'vitest';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import { step, thought } from '../../../test/support/records/message-parts.ts';
import type { MessagePart } from '../../domain/chats/message-parts.ts';
import { nowDoing } from './now-doing.ts';

const words: MessagePart = { type: 'text', id: 'words', markdown: 'So', streaming: true };
const done = step('done', { status: 'completed' });
const running = step('running', { status: 'running' });

test.each<[string, readonly MessagePart[], string]>([
  ['thinks before the first word', [], 'thinking'],
  ['answers while words come', [done, words], 'answering'],
  ['thinks after a step that followed its words', [words, done], 'thinking'],
  ['thinks while it reasons', [words, thought('r', { streaming: true })], 'thinking'],
  ['runs a step, whatever came after it', [running, done], 'shell'],
])('the agent %s', (_, parts, kind) => {
  const asked = { ...question('q', 'Go'), createdAt: 5 };
  const messages = [question('earlier', 'Hi'), asked, { ...answer('a', ''), parts }];
  expect(nowDoing(messages, 9)).toMatchObject({ kind, startedAt: 5 });
});
