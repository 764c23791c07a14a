import { expect, test } from 'vitest';
import { makeTranslator } from '../../../src/application/texts/translator.ts';
import {
  type LabelsOfSections,
  settingsSearchEntries,
  settingsSearchResults,
} from './settings-search.ts';

const SECTIONS: LabelsOfSections = [
  ['account', ['settings.account.device', 'account.balance', 'settings.account.device']],
  ['usage', ['usage.period', 'usage.device', 'usage.device.today', 'usage.byModel']],
  [
    'appearance',
    [
      'settings.appearance.theme',
      'settings.appearance.theme.light',
      'settings.appearance.theme.dark',
      'settings.appearance.density',
      'settings.appearance.language',
      'settings.appearance.stepDetails',
      'settings.appearance.theme.system',
    ],
  ],
  ['notifications', ['notifications.sound', { key: 'notifications.enable', target: 'mark' }]],
  ['archive', ['settings.archive.archived', 'settings.archive.purgeAll']],
];

test.each([
  ['en', ' \t', []],
  ['en', 'SOUND  notif', ['notifications: Notification sound']],
  ['en', 'task notif', ['notifications: Task notifications']],
  ['en', 'show notif', ['notifications: Show task notifications (mark)']],
  ['en', 'archive', ['archive: Archive and deleted']],
  ['en', 'device', ['account: This device']],
  ['en', 'today device', []],
  ['ru', 'удалЕнные', ['archive: Архив и удалённые']],
  ['ru', 'тема', ['appearance: Тема']],
])('in %s "%s" finds %j', (language, query, expected) => {
  const entries = settingsSearchEntries(makeTranslator(language as 'ru' | 'en'), SECTIONS);
  const found = settingsSearchResults(entries, query).map(
    ({ section, label, target }) => `${section}: ${label}${target ? ` (${target})` : ''}`,
  );
  expect(found).toEqual(expected);
});

test('what is called as the query comes first, then what begins so; no section fills the list', () => {
  const many = ['Any key', 'Big key', 'Key of mine', 'Old key', 'Red key', 'Sixth key'];
  const entry = (section: 'account' | 'models', labels: readonly string[]) =>
    ({ section, title: 'Section', labels, targets: new Map() }) as const;
  const results = settingsSearchResults([entry('account', many), entry('models', ['Key'])], 'key');
  expect(results.map(({ label }) => label)).toEqual([
    'Key',
    'Key of mine',
    'Any key',
    'Big key',
    'Old key',
    'Red key',
  ]);
});
