/** Which skills are switched off, and which were brought over from another application. */
import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { type SkillSource, skillName } from '../../../domain/skills/skills.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { replaceTextFile } from '../../../shared/node/replace-text-file.ts';
import { isRecord } from '../../../shared/unknown-values.ts';

export type ImportSource = Exclude<SkillSource, 'user'>;

export interface SkillState {
  readonly disabled: readonly string[];
  readonly sources: Readonly<Record<string, ImportSource>>;
}

export async function readSkillState(file: string): Promise<SkillState> {
  try {
    const text = await readFile(file, 'utf8').catch(tolerateMissing);
    const stored: unknown = text === null ? {} : JSON.parse(text);
    if (!isRecord(stored)) throw new Error('no object');
    const { disabled = [], sources = {} } = stored;
    if (!Array.isArray(disabled)) throw new Error('no list');
    return {
      disabled: disabled.filter(isSkillName),
      sources: Object.fromEntries(
        Object.entries(isRecord(sources) ? sources : {}).flatMap(([name, source]) =>
          isSkillName(name) && (source === 'claude' || source === 'codex') ? [[name, source]] : [],
        ),
      ),
    };
  } catch (error) {
    throw new Error('skill-state-unreadable', { cause: error });
  }
}

export async function changeSkillState(
  file: string,
  change: (state: SkillState) => SkillState,
): Promise<void> {
  const { disabled, sources } = change(await readSkillState(file));
  await mkdir(dirname(file), { recursive: true });
  await replaceTextFile(file, JSON.stringify({ disabled, sources }));
}

export function withoutSkill({ disabled, sources }: SkillState, name: string): SkillState {
  const { [name]: _, ...others } = sources;
  return { disabled: disabled.filter(one => one !== name), sources: others };
}

/** The other name stands for the same skill. */
export function alsoCalled(state: SkillState, name: string, other: string): SkillState {
  const source = state.sources[name];
  return {
    disabled: state.disabled.flatMap(one => (one === name ? [name, other] : one)),
    sources: { ...state.sources, ...(source && { [other]: source }) },
  };
}

function isSkillName(value: unknown): value is string {
  return typeof value === 'string' && skillName(value) === value;
}
