import { skillDraftProblem } from '../../domain/skills/skill-text.ts';
import type { SkillDraft } from '../../domain/skills/skills.ts';

/** A skill in the editor. */
export interface EditedSkill {
  /** Its saved name; null for a new one. */
  readonly previous: string | null;
  readonly draft: SkillDraft;
  /** As it was read. */
  readonly baseline: SkillDraft;
}

const EMPTY: SkillDraft = { name: '', description: '', body: '' };

export const NEW_SKILL: EditedSkill = { previous: null, draft: EMPTY, baseline: EMPTY };

export function isEdited({ draft, baseline }: EditedSkill): boolean {
  return (
    draft.name !== baseline.name ||
    draft.description !== baseline.description ||
    draft.body !== baseline.body
  );
}

/** As it is saved. */
export function trimmedSkill({ name, description, body }: SkillDraft): SkillDraft {
  return { name: name.trim(), description: description.trim(), body };
}

/** What is wrong with it, or that another skill has its name. */
export function editedSkillProblem(
  { previous, draft }: EditedSkill,
  names: readonly string[],
): ReturnType<typeof skillDraftProblem> | 'taken' {
  const { name } = trimmedSkill(draft);
  if (name !== previous && names.includes(name)) return 'taken';
  return skillDraftProblem(trimmedSkill(draft));
}
