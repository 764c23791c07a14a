/** How loud the user speaks, and what the words and times of a dictation look like. */
const DICTATION_HISTORY_MAX = 160;
/** Between two bars of the display. */
export const DICTATION_PUSH_MS = 45;

/** Puts dictated words behind what was written before them. */
export function appendDictation(before: string, words: string): string {
  const spoken = words.replace(/\s+/g, ' ').trim();
  if (spoken === '' || before === '') return before + spoken;
  return /\s$/.test(before) ? before + spoken : `${before} ${spoken}`;
}

/** From 0 to 1. The root mean square of speech is small: it is spread over the whole range. */
export function dictationLevel(samples: Float32Array): number {
  if (samples.length === 0) return 0;
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
  return Math.min(1, (Math.sqrt(power) * 9) ** 0.75);
}

/** Rises at once and falls slowly, as the eye expects of a meter. */
export function smoothLevel(level: number, target: number): number {
  return level + (target - level) * (target > level ? 0.5 : 0.15);
}

export function pushLevel(
  history: readonly number[],
  level: number,
  max = DICTATION_HISTORY_MAX,
): readonly number[] {
  return [...history, Math.min(Math.max(level, 0), 1)].slice(-max);
}

/** Minutes and seconds. */
export function formatElapsed(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

interface ShortcutFacts {
  readonly code: string;
  readonly shiftKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly metaKey: boolean;
}

/** By the place of the key, which is the same in every layout. */
export function isDictationShortcut(facts: ShortcutFacts, mac: boolean): boolean {
  const { code, shiftKey, ctrlKey, altKey, metaKey } = facts;
  return code === 'KeyD' && shiftKey && !altKey && ctrlKey === !mac && metaKey === mac;
}

export function dictationShortcutLabel(mac: boolean): string {
  return mac ? '⇧⌘D' : 'Ctrl+Shift+D';
}
