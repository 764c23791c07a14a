/** The skills that a user writes for the agent. */
import { skillNameSchema } from '../../shared/skill-schema.ts';

export { SKILL_DESCRIPTION_MAX } from '../../shared/skill-schema.ts';

/** In characters. */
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

/** The agent application from which a skill was brought over, or the user's own hand. */
export type SkillSource = 'user' | 'claude' | 'codex';

export interface SkillInfo {
  readonly name: string;
  readonly description: string;
  readonly enabled: boolean;
  readonly source: SkillSource;
  /** Beside the instructions. */
  readonly extraFiles: number;
  readonly updatedAt: number;
}

export interface SkillImportCandidate {
  readonly key: string;
  readonly source: Exclude<SkillSource, 'user'>;
  readonly name: string;
  readonly description: string;
  readonly extraFiles: number;
  /** An import replaces the user's skill of that name. */
  readonly exists: boolean;
  /** For which it can't be brought over. */
  readonly problem?: 'invalid' | 'too-deep' | 'too-large';
}

export interface SkillImportScan {
  readonly sources: readonly {
    readonly source: Exclude<SkillSource, 'user'>;
    readonly status: 'found' | 'missing';
  }[];
  readonly items: readonly SkillImportCandidate[];
}
