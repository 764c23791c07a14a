/** Reads a whole skill for use elsewhere: either as it is, or not at all. */
import { lstatSync, readdirSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { parseSkill } from '../../../domain/skills/skill-text.ts';
import { othersTurn } from '../../../shared/node/turns.ts';
import { SKILL_FILE } from '../../../shared/skill-schema.ts';
import type { SkillFile } from '../agent/agent-options.ts';
import {
  assertOwnPlace,
  isSingleFile,
  readBounded,
  SKILL_DEPTH_MAX,
  SKILL_WALK_FILES_MAX,
} from './skill-files.ts';

export interface SkillLimits {
  readonly files: number;
  readonly bytes: number;
}

/** A digest is made over the files in this order. */
const BY_PATH = new Intl.Collator('en').compare;

export async function exportSkill(folder: string, limits: SkillLimits): Promise<SkillFile[]> {
  const files: SkillFile[] = [];
  const seen = { bytes: 0, entries: 0, folders: 0 };
  await visit(await realpath(folder), '', 0);
  if (!files.some(({ path }) => path === SKILL_FILE)) throw new Error('skill-export-invalid');
  return files.sort((one, other) => BY_PATH(one.path, other.path));

  async function visit(place: string, path: string, depth: number): Promise<void> {
    if (depth > SKILL_DEPTH_MAX) throw new Error('skill-export-path-invalid');
    assertOwnPlace(place);
    for (const name of readdirSync(place)) {
      seen.entries += 1;
      if (seen.entries > limits.files + SKILL_WALK_FILES_MAX) throw tooLarge();
      const file = join(place, name);
      await othersTurn();
      const stat = lstatSync(file, { bigint: true });
      if (stat.isSymbolicLink()) throw new Error('skill-export-links-forbidden');
      if (name.startsWith('.')) continue;
      if (stat.isDirectory()) {
        seen.folders += 1;
        if (seen.folders > SKILL_WALK_FILES_MAX) throw tooLarge();
        await visit(file, `${path}${name}/`, depth + 1);
        continue;
      }
      const room = limits.bytes - seen.bytes;
      if (!isSingleFile(stat) || stat.size > room || files.length >= limits.files) throw tooLarge();
      const data = await readBounded(file, room, stat);
      seen.bytes += data.length;
      files.push({ path: path + name, data });
    }
  }
}

/** The engine finds a skill by the name that it gives itself. */
export function assertUsable(name: string, files: readonly SkillFile[]): void {
  const file = files.find(({ path }) => path === SKILL_FILE);
  const skill = parseSkill(Buffer.from(file?.data ?? []).toString());
  if (skill.name === name && skill.description !== '' && skill.body !== '') return;
  throw new Error('skill-selection-unavailable');
}

function tooLarge(): Error {
  return new Error('skill-export-too-large');
}
