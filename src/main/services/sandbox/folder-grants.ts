/** What the checks of granted folders have in common on every system. */
import type { Mount } from './sandbox-driver.ts';

export function folderScopesOverlap(
  one: string,
  other: string,
  isInside: (child: string, parent: string) => boolean,
): boolean {
  return isInside(one, other) || isInside(other, one);
}

/** Other programs of the user follow what stands there, outside of any sandbox. */
export function writesProfileDotEntry(mode: Mount['mode'], pathInHome: string | null): boolean {
  return mode === 'rw' && pathInHome !== null && pathInHome.startsWith('.');
}
