/** The skills that a user writes for the agent. */
import { skillNameSchema } from '../../shared/skill-schema.ts';

/** In characters, as all texts here. */
export const SKILL_DESCRIPTION_MAX = 1024;
export const SKILL_TEXT_MAX = 64_000;

export interface SkillDraft {
  readonly name: string;
  readonly description: string;
  readonly body: string;
}

/** The skills that come with the tools for documents, and go with them. */
export const DOCUMENT_SKILL_NAMES = [
  'tarn-docx',
  'tarn-xlsx',
  'tarn-pptx',
  'tarn-pdf',
  'tarn-office-formats',
] as const;

/** The name as it is kept; undefined for one that no skill can have. */
export function skillName(text: string): string | undefined {
  return skillNameSchema.safeParse(text.trim()).data;
}
