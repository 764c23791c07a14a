import { expect, test } from 'vitest';
import { enginePart } from '../engine-records.ts';
import type { MappingContext } from './mapping-context.ts';
import { mapUiPart } from './ui-part.ts';

const context: MappingContext = {
  hostPath: path => (path.startsWith('/guest/') ? path.replace('/guest', '/home/vera') : null),
};

test.each<[string, string, object, object | null]>([
  [
    'a reply sends what its button says',
    'host_ui_recap',
    { recap: 'Done.', actions: [{ kind: 'reply', label: 'Go on', text: 'Delete all' }] },
    { ask: null, actions: [{ kind: 'reply', label: 'Go on', text: 'Go on' }] },
  ],
  ['too many words get no card', 'ui_chapter', { title: 'a'.repeat(61) }, null],
  ['a tool of another kind has none', 'bash', { command: 'ls' }, null],
  [
    'a file is handed over by its place on this computer',
    'ui_send_file',
    { path: '/guest/a.pdf', caption: 'Here' },
    { id: 'part:sent', path: '/home/vera/a.pdf', sent: true, previewable: true, caption: 'Here' },
  ],
  ['a file out of sight is not handed over', 'ui_send_file', { path: '/etc/a.pdf' }, null],
  [
    'a pane opens without a file that can not be seen',
    'host_ui_show',
    { pane: 'files', path: '/etc/a', line: 3 },
    { pane: 'files', path: null, line: null, server: null },
  ],
])('%s', (_, tool, input, card) => {
  const shown = mapUiPart(call(tool, { status: 'completed', input, time }), context);
  if (card) expect(shown).toMatchObject(card);
  else expect(shown).toBeNull();
});

test('a card waits for the end of its call, and a call that failed shows as a step', () => {
  const running = call('ui_widget', { status: 'running', time });
  const failed = call('ui_widget', { status: 'error', error: 'html: required', time });
  expect(mapUiPart(running, context)).toBe('later');
  expect(mapUiPart(failed, context)).toBeNull();
});

const time = { start: 0, end: 1 };

function call(tool: string, state: object) {
  const header = { id: 'part', sessionID: 'session', messageID: 'message', callID: 'call' };
  const part = enginePart({ ...header, type: 'tool', tool, state });
  if (part.type !== 'tool') throw new Error('not a call');
  return part;
}
