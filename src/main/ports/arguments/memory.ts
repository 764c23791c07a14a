import { type FamilyParsers, nullable, optional } from '../argument-parser.ts';
import { globalInstructions, memoryName, memoryText } from '../validators/memory-and-skills.ts';
import { text } from '../validators/port-parsers.ts';

const SCOPE_MAX = 8192;
const scope = optional(nullable(text(SCOPE_MAX, 'memory scope')));

export const MEMORY_ARGUMENTS = {
  instructions: [],
  saveInstructions: [globalInstructions],
  files: [scope],
  read: [memoryName, scope],
  write: [memoryName, memoryText, scope],
} as const satisfies FamilyParsers<'memory'>;
