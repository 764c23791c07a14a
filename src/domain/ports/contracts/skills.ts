import type { SkillDraft, SkillImportScan, SkillInfo } from '../../skills/skills.ts';

export interface SkillsContract {
  list(): readonly SkillInfo[];
  /** Null when its instructions can't be read. */
  read(name: string): SkillDraft | null;
  /** `previous` is the name of the skill that is edited; null makes a new one. */
  save(previous: string | null, draft: SkillDraft): void;
  remove(name: string): void;
  setEnabled(name: string, enabled: boolean): void;
  scanImports(): SkillImportScan;
  /** Gives the names of those that were brought over. */
  import(keys: readonly string[]): readonly string[];
}
