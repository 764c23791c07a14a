import type { FamilyParsers } from '../argument-parser.ts';
import { folderId } from '../validators/ipc-validate.ts';
import { text } from '../validators/port-parsers.ts';

export const DECISIONS_ARGUMENTS = {
  snapshot: [],
  delegate: [text(512, 'decisionId'), agentId],
} as const satisfies FamilyParsers<'decisions'>;

function agentId(value: unknown): string {
  return folderId(value, 'agentId');
}
