import type { Translator } from './translator.ts';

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
