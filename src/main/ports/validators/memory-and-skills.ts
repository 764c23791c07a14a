/** The checks of what the user writes down for the agent. */
import {
  GLOBAL_INSTRUCTIONS_MAX,
  MEMORY_FILE_MAX,
  memoryFileName,
} from '../../../domain/memory/memory-files.ts';
import {
  SKILL_DESCRIPTION_MAX,
  SKILL_TEXT_MAX,
  type SkillDraft,
  skillName,
} from '../../../domain/skills/skills.ts';
import { SKILL_NAME_MAX } from '../../../shared/skill-schema.ts';
import { fail, isRecord, str } from './ipc-validate.ts';
import { text } from './port-parsers.ts';

const MEMORY_NAME_MAX = 80;
const SKILL_IMPORTS_MAX = 200;

export const globalInstructions = text(GLOBAL_INSTRUCTIONS_MAX, 'instructions');
export const memoryText = text(MEMORY_FILE_MAX, 'text');

/** In the user's own spelling: a file that has exactly this name is found first. */
export function memoryName(value: unknown): string {
  const name = str(value, 'name', MEMORY_NAME_MAX).trim();
  return memoryFileName(name) === undefined ? fail('memory file name') : name;
}

export function skillNameArg(value: unknown): string {
  return skillName(str(value, 'skill name', SKILL_NAME_MAX)) ?? fail('skill name');
}

export function skillDraft(value: unknown): SkillDraft {
  if (!isRecord(value)) return fail('skill');
  return {
    name: skillNameArg(value.name),
    description: str(value.description, 'skill.description', SKILL_DESCRIPTION_MAX),
    body: str(value.body, 'skill.body', SKILL_TEXT_MAX),
  };
}

/** The skills of other agents that the user chose to bring over. */
export function skillImportKeys(value: unknown): readonly string[] {
  if (!Array.isArray(value) || value.length > SKILL_IMPORTS_MAX) return fail('skill import keys');
  return value.map(text(512, 'skill import key'));
}
