import { expect, test } from 'vitest';
import { peerMessageSchema } from './peer-message-schema.ts';

const tool = {
  type: 'tool',
  id: 'tool',
  kind: 'shell',
  title: 'a'.repeat(5000),
  status: 'completed',
  details: {},
  startedAt: 1,
  endedAt: 2,
};

test('an answer keeps every part that can be read, with what is missing filled in', () => {
  const item = { header: '', question: 'Which?', options: [], multiple: false, custom: true };
  const asked = {
    type: 'question',
    id: 'question',
    questions: Array(40).fill(item),
    answers: Array(40).fill(['Yes']),
    expired: false,
    askedAt: 1,
  };
  const parts = [
    { type: 'snapshot', id: 'new kind' },
    { type: 'constructor', id: 'inherited' },
    { type: 'text', id: 'text', markdown: 'Hello', from: 'a later version' },
    { type: 'text', id: '', markdown: 'without an id' },
    tool,
    asked,
  ];
  const message = peerMessageSchema.parse({ id: 'answer', role: 'assistant', parts });
  expect(message).toEqual({
    id: 'answer',
    role: 'assistant',
    createdAt: 0,
    modelId: '',
    status: 'done',
    usage: null,
    error: null,
    parts: [
      { type: 'text', id: 'text', markdown: 'Hello', streaming: false },
      { ...tool, title: `${'a'.repeat(4095)}…` },
      {
        ...asked,
        questions: Array(32).fill(item),
        answers: Array(32).fill(['Yes']),
        expired: undefined,
      },
    ],
  });
});

test('a request keeps the attachments that can be read among the first 32', () => {
  const attachments = Array.from({ length: 40 }, (_, index) => ({
    id: `file ${index}`,
    name: 'a.txt',
    kind: 'file',
    size: index === 2 ? -1 : 1,
  }));
  const message = peerMessageSchema.parse({ id: 'request', role: 'user', text: '', attachments });
  expect(message).toMatchObject({ attachments: attachments.slice(0, 32).toSpliced(2, 1) });
});
