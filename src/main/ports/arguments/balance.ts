import type { FamilyParsers } from '../argument-parser.ts';

export const BALANCE_ARGUMENTS = {
  snapshot: [],
  refresh: [],
} as const satisfies FamilyParsers<'balance'>;
