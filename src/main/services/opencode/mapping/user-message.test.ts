import { expect, test } from 'vitest';
import { enginePart } from '../engine-records.ts';
import { context, recorded } from './fixtures/recorded-session.ts';
import { mapUserMessage } from './user-message.ts';

test('a message reads as the user wrote it, with each attached file once', () => {
  const [asked] = recorded.messages;
  if (!asked) throw new Error('the recording is empty');
  const pasted = enginePart({ ...asked.parts.at(-1), id: 'pasted', filename: 'pasted.png' });
  expect(mapUserMessage(asked.info, [...asked.parts, pasted], context)).toEqual({
    id: 'msg_4',
    role: 'user',
    createdAt: 1700000000000,
    text: 'Sort my notes',
    attachments: [
      file('prt_2:0', 'notes.txt', 'file', 19, '/home/vera/notes/notes.txt'),
      file('prt_2:1', 'dot.png', 'image', 68, '/home/vera/notes/dot.png'),
      { id: 'pasted', name: 'pasted.png', kind: 'image', size: 0 },
    ],
  });
});

function file(id: string, name: string, kind: string, size: number, path: string) {
  return { id, name, kind, size, path };
}
