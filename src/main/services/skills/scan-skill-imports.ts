/** Finds the skills that other agent applications of the same user have. */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { parseSkill, toSkillName } from '../../../domain/skills/skill-text.ts';
import type { SkillImportCandidate, SkillImportScan } from '../../../domain/skills/skills.ts';
import { SKILL_FILE } from '../../../shared/skill-schema.ts';
import { isRealFolder, readSkillFile, walkSkill } from './skill-files.ts';
import type { ImportSource } from './skill-state.ts';

export interface SkillHomes {
  readonly home: string;
  readonly env: Readonly<Record<string, string | undefined>>;
}

export interface FoundImports extends SkillImportScan {
  /** By the keys of those that can be brought over. */
  readonly folders: ReadonlyMap<string, FoundSkill>;
}

export interface FoundSkill {
  readonly folder: string;
  readonly name: string;
  readonly source: ImportSource;
  readonly text: string;
}

export async function scanSkillImports(
  homes: SkillHomes,
  taken: readonly string[],
): Promise<FoundImports> {
  const found = new Set<ImportSource>();
  const items: SkillImportCandidate[] = [];
  const folders = new Map<string, FoundSkill>();
  for (const { source, root } of importRoots(homes)) {
    if (!(await isRealFolder(root))) continue;
    found.add(source);
    for (const folderName of await foldersIn(root)) {
      const folder = join(root, folderName);
      const text = await readSkillFile(join(folder, SKILL_FILE)).catch(() => null);
      if (text === null) continue;
      const { name: ownName, description } = parseSkill(text);
      const name = ownName ?? toSkillName(folderName);
      const key = `${source}:${folderName}`;
      const isKnown = items.some(item => item.source === source && item.name === name);
      if (name === null || isKnown || folders.has(key)) continue;

      const walk = await walkSkill(folder).catch(() => null);
      const problem = problemOf(walk, description);
      items.push({
        key,
        source,
        name,
        description,
        extraFiles: Math.max((walk?.files.length ?? 0) - 1, 0),
        exists: taken.includes(name),
        ...(problem && { problem }),
      });
      if (!problem) folders.set(key, { folder, name, source, text });
    }
  }
  const statusOf = (source: ImportSource) => (found.has(source) ? 'found' : 'missing');
  return {
    sources: [
      { source: 'claude', status: statusOf('claude') },
      { source: 'codex', status: statusOf('codex') },
    ],
    items,
    folders,
  };
}

function importRoots({ home, env }: SkillHomes) {
  const codexHome = env.CODEX_HOME?.trim() ? env.CODEX_HOME : join(home, '.codex');
  return [
    { source: 'claude', root: join(home, '.claude', 'skills') },
    { source: 'codex', root: join(codexHome, 'skills') },
    { source: 'codex', root: join(home, '.agents', 'skills') },
  ] as const;
}

async function foldersIn(root: string): Promise<readonly string[]> {
  const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
  return entries
    .filter(entry => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => name)
    .toSorted((a, b) => a.localeCompare(b));
}

function problemOf(
  walk: Awaited<ReturnType<typeof walkSkill>> | null,
  description: string,
): SkillImportCandidate['problem'] {
  if (!walk || description === '') return 'invalid';
  if (walk.tooDeep) return 'too-deep';
  return walk.tooLarge ? 'too-large' : undefined;
}
