/** Gathers the skills that the agent of one chat gets. */
import { join } from 'node:path';
import {
  LOCAL_SKILL_LIMITS,
  remoteSkillNamesSchema,
  remoteSkillVersionsSchema,
  type SkillSnapshot,
} from '../../../shared/skill-schema.ts';
import type { SkillFile } from '../agent/agent-options.ts';
import { assertUsable, type SkillLimits } from './export-skill.ts';
import { readBounded, SKILL_WALK_BYTES_MAX, walkSkill } from './skill-files.ts';

const SET_LIMITS: SkillLimits = { files: 100_000, bytes: 1024 ** 3 };

interface Skills {
  enabled(): Promise<readonly string[]>;
  readSnapshot(name: string, digest: string): Promise<SkillSnapshot>;
  snapshotFiles(name: string, limits: SkillLimits): Promise<readonly SkillFile[]>;
}

export async function handOutSkills(
  skills: Skills,
  folder: string,
  names?: readonly string[],
  versions?: Readonly<Record<string, string>>,
): Promise<readonly SkillFile[]> {
  if (versions) return pinnedSkills(skills, versions, names);
  return names ? chosenSkills(skills, names) : enabledSkills(skills, folder);
}

async function pinnedSkills(
  skills: Skills,
  versions: Readonly<Record<string, string>>,
  names?: readonly string[],
): Promise<readonly SkillFile[]> {
  const digests = new Map(Object.entries(remoteSkillVersionsSchema.parse(versions)));
  const selection = names ? remoteSkillNamesSchema.parse(names) : [...digests.keys()];
  const isSame = selection.length === digests.size && selection.every(name => digests.has(name));
  if (!isSame) throw new Error('skill-version-unavailable');
  await assertEnabled(skills, selection);
  const set = new SkillSet();
  for (const name of selection) {
    const { files } = await skills.readSnapshot(name, digests.get(name) ?? '');
    set.add(
      name,
      files.map(({ path, data }) => ({ path, data: Buffer.from(data, 'base64') })),
    );
  }
  return set.files;
}

async function chosenSkills(
  skills: Skills,
  names: readonly string[],
): Promise<readonly SkillFile[]> {
  const selection = remoteSkillNamesSchema.safeParse(names);
  if (!selection.success) throw new Error('skill-selection-invalid');
  await assertEnabled(skills, selection.data);
  const set = new SkillSet();
  for (const name of selection.data) {
    const files = await skills.snapshotFiles(name, {
      files: Math.min(LOCAL_SKILL_LIMITS.files, set.room.files),
      bytes: Math.min(LOCAL_SKILL_LIMITS.bytes, set.room.bytes),
    });
    assertUsable(name, files);
    set.add(name, files);
  }
  return set.files;
}

/** A skill that can't be read is left out: the task goes on with the others. */
async function enabledSkills(skills: Skills, folder: string): Promise<readonly SkillFile[]> {
  const set = new SkillSet();
  for (const name of await skills.enabled().catch(() => [])) {
    try {
      const walk = await walkSkill(join(folder, name));
      const fits = walk.files.length <= set.room.files && walk.bytes <= set.room.bytes;
      if (walk.tooDeep || walk.tooLarge || !fits) continue;
      const files: SkillFile[] = [];
      let room = Math.min(SKILL_WALK_BYTES_MAX, set.room.bytes);
      for (const { path, file, stat } of walk.files) {
        const data = await readBounded(file, room, stat);
        room -= data.length;
        files.push({ path, data });
      }
      set.add(name, files);
    } catch {}
  }
  return set.files;
}

async function assertEnabled(skills: Skills, names: readonly string[]): Promise<void> {
  const enabled = await skills.enabled();
  if (!names.every(name => enabled.includes(name))) throw new Error('skill-selection-unavailable');
}

class SkillSet {
  readonly files: SkillFile[] = [];
  #bytes = 0;

  get room(): SkillLimits {
    return {
      files: SET_LIMITS.files - this.files.length,
      bytes: SET_LIMITS.bytes - this.#bytes,
    };
  }

  add(name: string, files: readonly SkillFile[]): void {
    this.#bytes += files.reduce((sum, { data }) => sum + data.length, 0);
    const isTooMuch = this.#bytes > SET_LIMITS.bytes || files.length > this.room.files;
    if (isTooMuch) throw new Error('skill-selection-too-large');
    for (const { path, data } of files) this.files.push({ path: `${name}/${path}`, data });
  }
}
