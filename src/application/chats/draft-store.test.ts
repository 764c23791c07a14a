import { expect, test, vi } from 'vitest';
import type { MessageAttachment } from '../../domain/chats/chat-records.ts';
import { DraftStore, EMPTY_DRAFT } from './draft-store.ts';

function file(id: string, path: string | null = null): MessageAttachment {
  return { id, name: id, kind: 'file', size: 1, path };
}

test('tells of changes only, and an emptied draft is none', () => {
  const drafts = new DraftStore();
  const listener = vi.fn();
  drafts.subscribe(listener);
  for (const text of ['', 'a', 'a', '', '']) drafts.set('chat', { text });
  drafts.attach('chat', []);
  expect(listener).toHaveBeenCalledTimes(2);
  expect(drafts.get('chat')).toBe(EMPTY_DRAFT);
});

test('holds a file once, by its id or its path', () => {
  const drafts = new DraftStore();
  drafts.attach('', [file('a', '/a'), file('pasted')]);
  drafts.attach('', [file('a'), file('again', '/a'), file('pasted too')]);
  expect(drafts.get('').attachments.map(({ id }) => id)).toEqual(['a', 'pasted', 'pasted too']);
});

test.each([
  ['into an empty draft', '', ['one'], 'one'],
  ['before what was typed since', 'typed', ['one'], 'one\n\ntyped'],
  ['in the order of their sending', 'typed', ['one', 'two'], 'one\n\ntwo\n\ntyped'],
  ['without a gap for one of files only', 'typed', ['', 'two', ''], 'two\n\ntyped'],
])('gives back unsent messages %s', (_, typed, unsent, text) => {
  const drafts = new DraftStore();
  drafts.set('chat', { text: typed, attachments: [file('new')] });
  for (const one of unsent) drafts.restore('chat', { text: one, attachments: [file('sent')] });
  expect(drafts.get('chat')).toEqual({ text, attachments: [file('sent'), file('new')] });
});

test('never cuts into a message that the user has gone on with', () => {
  const drafts = new DraftStore();
  drafts.restore('chat', { text: 'one', attachments: [] });
  drafts.set('chat', { text: 'one more' });
  drafts.restore('chat', { text: 'two', attachments: [] });
  expect(drafts.get('chat').text).toBe('two\n\none more');
});
