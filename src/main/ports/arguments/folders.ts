import type { FamilyParsers } from '../argument-parser.ts';
import { path } from '../validators/port-parsers.ts';

export const FOLDERS_ARGUMENTS = {
  list: [],
  revoke: [path],
} as const satisfies FamilyParsers<'folders'>;
