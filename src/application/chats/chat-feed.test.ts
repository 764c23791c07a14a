import { expect, test } from 'vitest';
import { answer, question } from '../../../test/support/records/chat-records.ts';
import type { FilePart } from '../../domain/chats/message-parts.ts';
import { changedFilesOf } from './chat-feed.ts';

function file(path: string, change: FilePart['change'], size = 1): FilePart {
  return { type: 'file', id: path, path, change, size, previewable: false };
}

test('lists a changed file once, as created if the chat made it, and none of an undone turn', () => {
  const messages = [
    { ...answer('1', ''), parts: [file('new', 'created'), file('old', 'modified')] },
    { ...answer('2', ''), parts: [file('new', 'modified', 2)] },
    question('undone', 'more'),
    { ...answer('3', ''), parts: [file('late', 'created')] },
  ];
  expect(changedFilesOf(messages, 'undone')).toEqual([
    file('new', 'created', 2),
    file('old', 'modified'),
  ]);
});
