import type { FamilyParsers } from '../argument-parser.ts';

export const CATALOG_ARGUMENTS = {
  list: [],
  refresh: [],
} as const satisfies FamilyParsers<'catalog'>;
