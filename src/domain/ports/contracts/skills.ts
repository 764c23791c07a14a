export interface SkillsContract {
  import(keys: readonly string[]): unknown;
}
