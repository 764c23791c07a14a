/** What a folder keeps from git, by its own `.gitignore` files. */
import { closeSync, constants, openSync, readFileSync } from 'node:fs';
import ignore from 'ignore';
import type { OpenFolder } from './open-folder.ts';

/** Takes a path in the whole folder; that of a folder ends in "/". */
export type IsIgnored = (file: string) => boolean;

const RULES = '.gitignore';
const READ_FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0) | (constants.O_NOFOLLOW ?? 0);

/** The rules that hold in a folder: its own come before those of the folders above. */
export function rulesOf(open: OpenFolder, path: string, above: IsIgnored): IsIgnored {
  const text = textOf(open.entry(RULES));
  if (text === null) return above;
  const rules = ignore().add(text);
  return file => {
    const { ignored, unignored } = rules.test(file.slice(path.length));
    return ignored || (!unignored && above(file));
  };
}

/** Whatever can't be read has no rules. */
function textOf(place: string): string | null {
  try {
    const opened = openSync(place, READ_FLAGS);
    try {
      return readFileSync(opened, 'utf8');
    } finally {
      closeSync(opened);
    }
  } catch {
    return null;
  }
}
