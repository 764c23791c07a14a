/** How the highlight of a pick list moves. */

interface Choice {
  readonly label: string;
  readonly disabled?: boolean;
}

/** The enabled option after or before `from`, around the ends; -1 when there is none. */
export function nextEnabled(options: readonly Choice[], from: number, direction: 1 | -1): number {
  const count = options.length;
  const start = from < 0 && direction < 0 ? 0 : from;
  for (let step = 1; step <= count; step++) {
    const index = (start + direction * step + count) % count;
    if (!options[index]?.disabled) return index;
  }
  return -1;
}

/** The next enabled option that starts with the letter; the active one comes last. */
export function startingWith(options: readonly Choice[], letter: string, active: number): number {
  const wanted = letter.trim().toLowerCase();
  if (wanted === '') return -1;
  for (let step = 1; step <= options.length; step++) {
    const index = (active + step) % options.length;
    const option = options[index];
    if (option && !option.disabled && option.label.toLowerCase().startsWith(wanted)) return index;
  }
  return -1;
}
