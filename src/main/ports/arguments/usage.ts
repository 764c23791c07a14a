import type { FamilyParsers } from '../argument-parser.ts';
import { usageRange, utcOffset } from '../validators/usage.ts';

export const USAGE_ARGUMENTS = {
  summary: [usageRange, utcOffset],
  device: [],
} as const satisfies FamilyParsers<'usage'>;
