/**
 * The globs of rules about tools. "*" stands for any text and "?" for one character, also for slashes
 * and line breaks; everything else for itself.
 */
export function permissionMatches(value: string, glob: string): boolean {
  const text = [...value];
  const pattern = [...glob];
  let at = 0;
  let next = 0;
  let star = -1;
  let starEnd = 0;
  while (at < text.length) {
    if (pattern[next] === '*') {
      star = next;
      starEnd = at;
      next += 1;
    } else if (pattern[next] === '?' || pattern[next] === text[at]) {
      at += 1;
      next += 1;
    } else if (star >= 0) {
      // Only the newest star has to take more: whatever an earlier one could do, it can.
      starEnd += 1;
      at = starEnd;
      next = star + 1;
    } else {
      return false;
    }
  }
  return pattern.slice(next).every(character => character === '*');
}
