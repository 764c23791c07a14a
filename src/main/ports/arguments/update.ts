import type { FamilyParsers } from '../argument-parser.ts';

export const UPDATE_ARGUMENTS = {
  state: [],
} as const satisfies FamilyParsers<'update'>;
