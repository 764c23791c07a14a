import type { Translator } from '../texts/translator.ts';

const MINUTE_MS = 60_000;

/** Hours and minutes. Whoever waits at all has waited for a minute. */
export function waitText(t: Translator, ms: number): string {
  const minutes = ms <= 0 ? 0 : Math.max(1, Math.round(ms / MINUTE_MS));
  if (minutes < 60) return t('decisions.minutes', { count: minutes });
  return t('decisions.hours', { h: Math.floor(minutes / 60), m: minutes % 60 });
}
