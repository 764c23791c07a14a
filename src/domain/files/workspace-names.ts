/** Which names the user may give to branches, files and folders of a workspace. */
import { WINDOWS_RESERVED_NAME } from './file-names.ts';

const BRANCH_NAME_MAX = 200;
const ENTRY_NAME_MAX = 255;

/** Git's own rules for the name of a branch. */
const BRANCH_REFUSED: readonly RegExp[] = [
  /^(?:@|HEAD)$/,
  /^[-/]/,
  /[/.]$/,
  /\.\.|\/\/|@\{/,
  // biome-ignore lint/suspicious/noControlCharactersInRegex: git refuses them
  /[\u0000-\u0020\u007f~^:?*[\\]/,
  /(?:^|\/)\./,
  /\.lock(?:\/|$)/,
];

// biome-ignore lint/suspicious/noControlCharactersInRegex: no system shows them
const ENTRY_REFUSED = /[\\/<>:"|?*\u0000-\u001f]|[. ]$/;

export function branchNameProblem(name: string): 'empty' | 'tooLong' | 'invalid' | null {
  if (name === '') return 'empty';
  if (name.length > BRANCH_NAME_MAX) return 'tooLong';
  return BRANCH_REFUSED.some(refused => refused.test(name)) ? 'invalid' : null;
}

/** For a file or folder that is renamed; the name also has to work on other systems. */
export function entryNameProblem(name: string): 'empty' | 'invalid' | null {
  if (name.trim() === '') return 'empty';
  const invalid =
    name.length > ENTRY_NAME_MAX || ENTRY_REFUSED.test(name) || WINDOWS_RESERVED_NAME.test(name);
  return invalid ? 'invalid' : null;
}
