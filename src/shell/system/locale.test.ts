import { expect, test } from 'vitest';
import { systemLocale } from './locale.ts';

test.each([
  [{ LANG: 'ru_RU.UTF-8' }, 'ru-RU'],
  [{ LANG: 'de_DE@euro', LC_MESSAGES: 'en_GB.UTF-8' }, 'en-GB'],
  [{ LANG: 'en_US.UTF-8', LANGUAGE: 'ru:en' }, 'ru'],
  [{ LC_ALL: 'C.UTF-8', LANG: 'ru_RU.UTF-8', LANGUAGE: 'ru' }, 'en-US'],
  [{ LANG: 'POSIX' }, 'en-US'],
  [{}, 'en-US'],
])('with %o the language is %s', (env, locale) => {
  expect(systemLocale({ os: 'linux', env })).toBe(locale);
});
