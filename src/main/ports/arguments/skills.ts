import { type FamilyParsers, nullable } from '../argument-parser.ts';
import { skillDraft, skillImportKeys, skillNameArg } from '../validators/memory-and-skills.ts';
import { flag } from '../validators/port-parsers.ts';

export const SKILLS_ARGUMENTS = {
  list: [],
  read: [skillNameArg],
  save: [nullable(skillNameArg), skillDraft],
  remove: [skillNameArg],
  setEnabled: [skillNameArg, flag('enabled')],
  scanImports: [],
  import: [skillImportKeys],
} as const satisfies FamilyParsers<'skills'>;
