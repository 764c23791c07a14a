import { expect, test } from 'vitest';
import { isPreviewUrl, UI_SCHEMAS, type UiTool, uiToolOf } from './ui-tools.ts';

const recapWith = (action: object) => ({ recap: 'Done.', actions: [action] });
const changes = { kind: 'open_changes', label: 'Changes' };
const PAGE = 'a'.repeat(48);

test.each<[string, UiTool, object, boolean]>([
  ['a recap of 1200 characters between blanks', 'recap', { recap: ` ${'a'.repeat(1200)} ` }, true],
  ['a blank recap', 'recap', { recap: '   ' }, false],
  ['three actions', 'recap', { recap: 'Done.', actions: Array(3).fill(changes) }, true],
  ['four actions', 'recap', { recap: 'Done.', actions: Array(4).fill(changes) }, false],
  ['a commit without a message', 'recap', recapWith({ kind: 'commit', label: 'Commit' }), false],
  ['a field of another action', 'recap', recapWith({ ...changes, message: 'Fix' }), false],
  ['an unknown field', 'chapter', { title: 'Tests', colour: 'red' }, false],
  ['a line without a path', 'show', { pane: 'files', line: 3 }, true],
  ['a server name that leads elsewhere', 'show', { pane: 'browser', server: '../x' }, false],
  ['the largest widget', 'widget', { title: 'Map', html: 'a'.repeat(262_144) }, true],
  ['a larger widget', 'widget', { title: 'Map', html: 'a'.repeat(262_145) }, false],
])('%s', (_, tool, input, accepted) => {
  expect(UI_SCHEMAS[tool].safeParse(input).success).toBe(accepted);
});

test.each([
  ['HTTPS://example.org/a', true],
  ['http://localhost:5173', true],
  [`tarn-preview://${PAGE}/widget.html`, true],
  [`tarn-preview://${PAGE.slice(1)}/widget.html`, false],
  [`tarn-preview://${PAGE.toUpperCase()}/widget.html`, false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)//http://example.org', false],
  ['https://', false],
])('a preview opens %s: %s', (url, opens) => {
  expect(isPreviewUrl(url)).toBe(opens);
  const action = { kind: 'open_preview', label: 'Open', url };
  expect(UI_SCHEMAS.recap.safeParse(recapWith(action)).success).toBe(opens);
});

test('a tool is known by its name on this computer and on a server, and by no other', () => {
  const names = ['host_ui_send_file', 'ui_send_file', 'send_file', 'host_browser_open'];
  expect(names.map(uiToolOf)).toEqual(['send_file', 'send_file', null, null]);
});
