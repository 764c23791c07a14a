import { expect, test } from 'vitest';
import { parseHistory } from './session-history.ts';

const LONG = 'a'.repeat(8 * 1024 * 1024 + 1);
const header = { id: 'part', sessionID: 'own', messageID: 'msg' };
const state = {
  status: 'completed',
  input: {},
  output: '',
  title: '',
  metadata: {},
  time: { start: 1, end: 2 },
};
const tool = { ...header, type: 'tool', callID: 'call', tool: 'bash', state };
const file = { ...header, type: 'file', mime: 'image/png', url: 'data:,' };

function row(part?: unknown, sessionID = 'own') {
  const model = { providerID: 'tarn', modelID: 'model' };
  const info = { id: 'msg', sessionID, role: 'user', time: { created: 1 }, agent: '', model };
  return { info, parts: part === undefined ? [] : [part] };
}

const partsOf = (part: unknown) => parseHistory([row(part)], 'own')[0]?.parts;

test.each([
  ['a mark between two steps', { ...header, type: 'step-start' }, []],
  ['a part without a type', { ...header }, []],
  ['what is no part at all', 7, []],
  ['a file that was too large', { ...file, url: LONG }, [{ ...file, url: '' }]],
  [
    'odd attachments of a tool',
    { ...tool, state: { ...state, attachments: [7, { mime: 'image/png', url: 'data:,' }] } },
    [{ ...tool, state: { ...state, attachments: [{ mime: 'image/png', url: 'data:,' }] } }],
  ],
  [
    'attachments that are no list',
    { ...tool, state: { ...state, attachments: {} } },
    [{ ...tool, state: { ...state, attachments: undefined } }],
  ],
])('%s spoils no history', (_, part, parts) => {
  expect(partsOf(part)).toEqual(parts);
});

test.each([
  ['a text that is too long', { ...header, type: 'text', text: LONG }, /too_big/],
  ['a tool that has ended without an end', { ...tool, state: { ...state, time: {} } }, /time/],
  ['a part of another message', { ...tool, messageID: 'other' }, 'remote-part-scope-mismatch'],
])('%s is refused', (_, part, error) => {
  expect(() => partsOf(part)).toThrow(error);
});

test('only the messages of the session are given, of a thousand at most', () => {
  const rows = Array.from({ length: 1000 }, (_, index) =>
    row(undefined, index % 2 ? 'own' : 'other'),
  );
  expect(parseHistory(rows, 'own')).toHaveLength(500);
  expect(() => parseHistory([...rows, row()], 'own')).toThrow();
});
