import { execFileSync } from 'node:child_process';
import type { OsFamily } from '../shell.ts';

export interface LocaleSource {
  readonly os: OsFamily;
  readonly env: NodeJS.ProcessEnv;
}

const DEFAULT_LOCALE = 'en-US';

/** The language that the user has chosen for the system, as a BCP 47 tag. */
export function systemLocale({ os, env }: LocaleSource): string {
  switch (os) {
    case 'linux':
      return linuxLocale(env) ?? DEFAULT_LOCALE;
    case 'darwin':
      return languageTag(macLocale()) ?? DEFAULT_LOCALE;
    case 'win32':
      return Intl.DateTimeFormat().resolvedOptions().locale;
  }
}

/** Where the locale knows only ASCII, a browser takes no file with other letters in its name. */
export function withUnicode(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const category = env.LC_ALL ? 'LC_ALL' : 'LC_CTYPE';
  const isPlain = /^(?:C|POSIX)?$/.test(env.LC_ALL || env.LC_CTYPE || env.LANG || '');
  return isPlain ? { ...env, [category]: 'C.UTF-8' } : env;
}

/** LANGUAGE lists languages in the order of liking, but only counts when there is a locale. */
function linuxLocale(env: NodeJS.ProcessEnv): string | undefined {
  const locale = languageTag(env.LC_ALL || env.LC_MESSAGES || env.LANG || '');
  const [liked = ''] = (env.LANGUAGE ?? '').split(':');
  return locale === undefined ? undefined : (languageTag(liked) ?? locale);
}

function macLocale(): string {
  try {
    return execFileSync('defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8' });
  } catch {
    return '';
  }
}

/** Of names such as "ru_RU.UTF-8" or "de_DE@euro". "C" and "POSIX" name no language. */
function languageTag(locale: string): string | undefined {
  const name = /^[a-z]{2,3}(?![a-z])(?:[_-][a-z0-9]+)*/i.exec(locale)?.[0].replaceAll('_', '-');
  try {
    return name === undefined ? undefined : Intl.getCanonicalLocales(name)[0];
  } catch {
    return undefined;
  }
}
