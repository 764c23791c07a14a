import { expect, test, vi } from 'vitest';
import { Emitter } from '../../shared/emitter.ts';
import type { MenuItem } from '../../shell/menu.ts';
import type { TextPlace } from '../../shell/text-place.ts';
import { AppTray, syncAppTray } from './app-tray.ts';
import { textContextMenuTemplate } from './text-menu.ts';

const CAN = { undo: true, redo: false, cut: true, copy: true, paste: true, 'select-all': true };
const EDITING = ['Undo', '(Redo)', '—', 'Cut', 'Copy', 'Paste', '—', 'Select All', '—'];
const SPELLING = 'Check Spelling While Typing';

test.each<[string, Partial<TextPlace>, readonly string[]]>([
  ['plain text', {}, []],
  ['a selection of blanks', { selection: ' \n' }, []],
  ['selected text', { selection: 'a word' }, ['Look Up “a word”', '—', 'Copy']],
  [
    'a long selection of several lines',
    { selection: ' one\n  two three four fives six ' },
    ['Look Up “one two three four fives…”', '—', 'Copy'],
  ],
  ['a field', { editable: true }, [...EDITING, SPELLING]],
  [
    'a misspelled word',
    { editable: true, misspelled: { word: 'x', guesses: ['1', '2', '3', '4', '5', '6', '7'] } },
    ['1', '2', '3', '4', '5', '—', 'Learn Spelling', '—', ...EDITING, SPELLING],
  ],
  [
    'one without guesses',
    { editable: true, misspelled: { word: 'x', guesses: [] } },
    ['(No Guesses Found)', '—', 'Learn Spelling', '—', ...EDITING, SPELLING],
  ],
  [
    'a word without a dictionary',
    { editable: true, lackingDictionary: 'hunspell-ru' },
    [...EDITING, '(No Dictionary: sudo apt install hunspell-ru)', SPELLING],
  ],
])('the menu of %s', (_, place, entries) => {
  const whole = { selection: '', editable: false, checksSpelling: true, can: CAN, ...place };
  const actions = { replace() {}, learn() {}, define() {} };
  expect(textContextMenuTemplate(whole, true, 'en', actions).map(entryOf)).toEqual(entries);
});

test('the tray follows its setting, the language and the tasks at work', () => {
  const tray = { setTooltip: vi.fn(), setMenu: vi.fn(), destroy: vi.fn() };
  const openTray = vi.fn(() => ({ ...tray, isShown: true, shown: new Emitter<boolean>() }));
  const actions = { show() {}, openSettings() {}, quit() {} };
  const create = (language: string) =>
    new AppTray({ os: 'linux', openTray }, actions, '/icons', language);

  const first = syncAppTray(undefined, { closeToTray: true, language: 'en' }, create, 2);
  expect(tray.setTooltip).toHaveBeenLastCalledWith('Tasks running: 2');
  syncAppTray(first, { closeToTray: true, language: 'ru' }, create, 2);
  expect(tray.setTooltip).toHaveBeenLastCalledWith('Задач в работе: 2');
  expect(tray.setMenu.mock.lastCall?.[0].map(entryOf)).toEqual([
    ...['Показать окно', 'Настройки', '—', 'Закрыть Tarn Verdal'],
  ]);
  expect(syncAppTray(first, { closeToTray: false, language: 'ru' }, create, 2)).toBeUndefined();
  expect(tray.destroy).toHaveBeenCalledOnce();
  expect(openTray).toHaveBeenCalledOnce();
});

function entryOf(item: MenuItem): string {
  if (item.kind === 'line') return '—';
  return 'enabled' in item && item.enabled === false ? `(${item.label})` : item.label;
}
