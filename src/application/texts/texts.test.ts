import { expect, test } from 'vitest';
import { derivedChatTitle } from '../../domain/chats/chat-titles.ts';
import { TEXT_AREAS, type TextKey } from './catalogue.ts';
import { type PluralForm, pluralForm } from './language-forms.ts';
import { packedTextOf, packTexts } from './packed-texts.ts';
import { shortcutLabel } from './shortcut-labels.ts';
import { chatTitleText, toolTitleText } from './title-texts.ts';
import { hasTextKey, makeTranslator, type TextParams, translate } from './translator.ts';

const ru = makeTranslator('ru', 'linux');
const en = makeTranslator('en', 'linux');

const names = (text: string) => [...new Set(text.match(/\{[^{}]+\}/g))].sort();

const texts = TEXT_AREAS.flatMap(area =>
  Object.entries<{ readonly ru: string; readonly en: string }>(area),
);

test('no text of the catalogue is lost, and no two areas word the same text', () => {
  expect(texts.length).toBeGreaterThanOrEqual(3312);
  expect(new Set(texts.map(([key]) => key)).size).toBe(texts.length);
});

test('every text stands in both languages, whole and with the same placeholders', () => {
  const faults = texts.filter(([key, { ru: russian, en: english }]) => {
    const endsInBlank = key === 'transcription.askPrompt';
    return (
      names(russian).join() !== names(english).join() ||
      [russian, english].some(
        one =>
          one === '' ||
          (one !== one.trim() && !endsInBlank) ||
          /[{}]/.test(one.replace(/\{[^{}]+\}/g, '')),
      )
    );
  });
  expect(faults.map(([key]) => key)).toEqual([]);
});

test('windows get every text as it was written', () => {
  const packedText = packedTextOf(packTexts(texts));
  const lost = texts.filter(
    ([key, { ru, en }]) => packedText('ru', key) !== ru || packedText('en', key) !== en,
  );
  expect(lost).toEqual([]);
  expect(packedText('ru', 'no.such.text')).toBeUndefined();
});

test('texts with variants have all that can be asked for', () => {
  const counted = /\.(?:one|few|many)$/;
  const missing = texts.flatMap(([key]) => {
    if (key.endsWith(':web')) return hasTextKey(key.slice(0, -4)) ? [] : [key.slice(0, -4)];
    if (!counted.test(key)) return [];
    const family = key.replace(counted, '');
    return ['one', 'few', 'many'].map(form => `${family}.${form}`).filter(one => !hasTextKey(one));
  });
  expect(missing).toEqual([]);
});

test('a text falls back to Russian, and a missing one says that it is missing', () => {
  const unknown = 'no.such.text' as TextKey;
  expect([en(unknown), ru(unknown)]).toEqual(['Text unavailable', 'Текст недоступен']);
  expect(translate('de', 'common.untitled')).toBe('Новая задача');
});

test('without a local place the variant for the web is shown, where there is one', () => {
  const web = makeTranslator('en', 'linux', false);
  expect(web('auth.expiredHint')).toBe(en('auth.expiredHint:web'));
  expect(web('auth.expiredHint')).not.toBe(en('auth.expiredHint'));
  expect(web('common.cancel')).toBe('Cancel');
});

test.each<[string, TextParams | undefined, string]>([
  ['text', { source: 'A' }, 'A (копия)'],
  ['a number', { source: 0 }, '0 (копия)'],
  ['a value that looks like a placeholder', { source: '{source}' }, '{source} (копия)'],
  ['only what the object itself holds', Object.create({ source: 'A' }), '{source} (копия)'],
])('placeholders take %s', (_, params, text) => {
  expect(ru('common.chatTitle.copy', params)).toBe(text);
});

test('counts choose the form of their language', () => {
  const forms = (language: 'ru' | 'en', counts: readonly number[]): readonly PluralForm[] =>
    counts.map(count => pluralForm(language, count));
  expect(forms('ru', [1, 21, 2, 22, 5, 11, 12, 111, 0, 1.5])).toEqual(
    'one one few few many many many many many many'.split(' '),
  );
  expect(forms('en', [1, 2, 0, 1.5])).toEqual(['one', 'many', 'many', 'many']);
});

test('a Mac shows its own signs for keys', () => {
  expect(makeTranslator('en', 'darwin')('shortcuts.search')).toBe('⌘K');
  expect(en('shortcuts.search')).toBe('Ctrl+K');
  const labels = ['Alt+↑/↓', 'Del', 'Delete'];
  expect(labels.map(label => shortcutLabel(label, 'darwin'))).toEqual(['⌥↑/↓', '⌦', 'Delete']);
  expect(labels.map(label => shortcutLabel(label, 'win32'))).toEqual(labels);
});

test('titles made by the application are shown in the language of the screens', () => {
  const fork = derivedChatTitle({ title: 'Report', titleLabel: null }, 'copy');
  const forkOfCopy = derivedChatTitle(fork, 'fork');
  expect(chatTitleText(en, forkOfCopy)).toBe('Report (copy) (fork)');
  expect(chatTitleText(en, { ...forkOfCopy, title: 'Mine' })).toBe('Mine');
  expect(chatTitleText(en, { title: 'Новая задача' })).toBe(en('common.untitled'));

  const step = {
    title: 'stored',
    titleLabel: { code: 'browser.url.finished', value: 'a.example' },
  };
  expect(toolTitleText(en, step)).toBe('Opened a.example');
  expect(toolTitleText(en, { ...step, titleLabel: { code: 'unheard.of' } })).toBe('stored');
});

test.each([
  ['read.file.finished', 'Could not read a.txt'],
  ['write.create_file.finished', 'Could not create a.txt'],
  ['host.click.finished', 'Clicking on the screen — failed'],
  ['agent.failed.named', 'Agent failed: a.txt'],
])('a failed step is not titled as done: %s', (code, title) => {
  const titleLabel = { code, value: 'a.txt' };
  expect(toolTitleText(en, { title: 'stored', status: 'error', titleLabel })).toBe(title);
});
