/** Numbers, sizes, money and times as the language of the screens writes them. */

import { perMillionTokens, roundToCents } from '../../domain/account/money.ts';
import type { UiLanguage } from './catalogue.ts';
import { uiLocale } from './language-forms.ts';
import type { Translator } from './translator.ts';

const SIZE_UNITS = {
  ru: ['Б', 'КБ', 'МБ', 'ГБ', 'ТБ'],
  en: ['B', 'KB', 'MB', 'GB', 'TB'],
} as const;
const COUNT_UNITS = {
  ru: { thousands: ' тыс.', millions: ' млн' },
  en: { thousands: 'K', millions: 'M' },
} as const;
const DAY: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'short' };

const roundedFormats = new Map<string, Intl.NumberFormat>();
const moneyFormats: Partial<Record<UiLanguage, Intl.NumberFormat>> = {};

function moneyFormat(language: UiLanguage): Intl.NumberFormat {
  moneyFormats[language] ??= new Intl.NumberFormat(uiLocale(language), {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  return moneyFormats[language];
}

/** Roubles to the kopeck, without their sign. */
export function formatAmount(amount: number, language: UiLanguage): string {
  return moneyFormat(language).format(roundToCents(amount) / 100);
}

export function formatRoubles(amount: number, language: UiLanguage): string {
  return `${formatAmount(amount, language)} ₽`;
}

/** `price` is that of one token. */
export function formatPricePerMillion(price: string | number, language: UiLanguage): string {
  return formatRoubles(perMillionTokens(price), language);
}

export function formatCount(count: number, language: UiLanguage): string {
  return count.toLocaleString(uiLocale(language));
}

export function formatBytes(bytes: number, language: UiLanguage): string {
  const units = SIZE_UNITS[language];
  if (bytes < 1024) return `${bytes} ${units[0]}`;
  let power = 1;
  while (power < units.length - 1 && bytes >= 1024 ** (power + 1)) power += 1;
  return `${rounded(bytes / 1024 ** power, 1, language)} ${units[power]}`;
}

export function formatTokens(tokens: number, language: UiLanguage): string {
  return compactCount(Math.max(0, Math.round(tokens)), language);
}

/** Every digit of it, where `formatTokens` gives a few. */
export function formatTokenCount(tokens: number, language: UiLanguage): string {
  return formatCount(Math.max(0, Math.round(tokens)), language);
}

/** A count in three or four digits. */
export function compactCount(count: number, language: UiLanguage): string {
  const units = COUNT_UNITS[language];
  if (count < 1000) return formatCount(count, language);
  if (Math.round(count / 1000) < 1000) {
    return rounded(count / 1000, count < 100_000 ? 1 : 0, language) + units.thousands;
  }
  return rounded(count / 1_000_000, count < 100_000_000 ? 2 : 0, language) + units.millions;
}

/** Today's times as a time, all others as a day. */
export function formatShortTime(time: number | null | undefined, language: UiLanguage): string {
  if (time === null || time === undefined) return '—';
  const date = new Date(time);
  const isToday = date.toDateString() === new Date().toDateString();
  return isToday
    ? date.toLocaleTimeString(uiLocale(language), { hour: '2-digit', minute: '2-digit' })
    : date.toLocaleDateString(uiLocale(language), DAY);
}

/** Empty when the router's text is no date. */
export function quotaResetDate(text: string, language: UiLanguage): string {
  const time = Date.parse(text);
  return Number.isNaN(time) ? '' : new Date(time).toLocaleDateString(uiLocale(language), DAY);
}

/** A date or a name that ends in a dot may stand at the end of a sentence. An ellipsis stays. */
export function collapseDoubleDots(text: string): string {
  return text.replace(/(?<!\.)\.\.(?!\.)/g, '.');
}

function rounded(value: number, digits: number, language: UiLanguage): string {
  // Making a format takes much longer than using it, and long lists of files use many.
  const key = `${language} ${digits}`;
  const format =
    roundedFormats.get(key) ??
    new Intl.NumberFormat(uiLocale(language), { maximumFractionDigits: digits });
  roundedFormats.set(key, format);
  return format.format(value);
}

/** In the two largest units: "1m 15s", "1h 1m". */
export function durationText(t: Translator, milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const minutes = Math.floor(seconds / 60);
  const unit = (name: 'hour' | 'minute' | 'second', value: number) =>
    value === 0 ? [] : [t(`activity.duration.${name}`, { value })];
  if (minutes === 0) return t('activity.duration.second', { value: seconds });
  if (minutes < 60) return [...unit('minute', minutes), ...unit('second', seconds % 60)].join(' ');
  return [...unit('hour', Math.floor(minutes / 60)), ...unit('minute', minutes % 60)].join(' ');
}

/** How long ago something was. Each unit is rounded before it gives way to the next. */
export function relativeTimeText(t: Translator, then: number, now: number): string {
  const minutes = Math.round(Math.max(0, now - then) / 60_000);
  if (minutes < 1) return t('time.now');
  if (minutes < 60) return t('time.minutes', { n: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return t('time.hours', { n: hours });
  const days = Math.round(hours / 24);
  if (days === 1) return t('time.yesterday');
  if (days < 30) return t('time.days', { n: days });
  return new Date(then).toLocaleDateString(uiLocale(t.language));
}
