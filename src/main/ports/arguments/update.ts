import type { FamilyParsers } from '../argument-parser.ts';
import { updateChannel } from '../validators/updates.ts';

export const UPDATE_ARGUMENTS = {
  state: [],
  check: [],
  install: [],
  setChannel: [updateChannel],
} as const satisfies FamilyParsers<'update'>;
