/** Makes of a skill of this computer what a server takes: all its files, and what it needs to run. */
import { hash } from 'node:crypto';
import { extname } from 'node:path/posix';
import type { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { parseSkill } from '../../../../domain/skills/skill-text.ts';
import {
  SERVER_SKILL_LIMITS,
  SKILL_FILE,
  type SkillSnapshot,
  skillDependenciesSchema,
  skillSnapshotSchema,
} from '../../../../shared/skill-schema.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import type { SkillFile } from '../../agent/agent-options.ts';
import type { SkillsService } from '../../skills/skills-service.ts';

type Dependencies = z.infer<typeof skillDependenciesSchema>;
export type SkillStore = Pick<SkillsService, 'list' | 'snapshotFiles'>;

const DEPENDENCIES_FILE = 'tarn-dependencies.json';
/** What no server has. */
const DESKTOP = 'desktop-only';
const TOOLS_BY_ENDING: Readonly<Record<string, string>> = {
  '.py': 'python3',
  '.mjs': 'node',
  '.cjs': 'node',
  '.js': 'node',
  '.sh': 'bash',
  '.ps1': DESKTOP,
  '.applescript': DESKTOP,
  '.swift': DESKTOP,
  '.exe': DESKTOP,
  '.dll': DESKTOP,
  '.dylib': DESKTOP,
};
const DESKTOP_WORDS = /\b(?:osascript|AppKit|AppleScript)\b|\/Applications\//;

export async function skillSnapshot(store: SkillStore, name: string): Promise<SkillSnapshot> {
  const skill = (await store.list()).find(listed => listed.name === name);
  if (!skill) throw new VerdalError('skill-export-not-found');
  const content = await store.snapshotFiles(name, SERVER_SKILL_LIMITS);
  const own = parseSkill(textOf(content, SKILL_FILE) ?? '');
  if (own.name !== name || own.description === '' || own.body === '') throw invalid();
  const dependencies = dependenciesOf(content, own.body);
  const files = content.map(({ path, data }) => ({
    path,
    bytes: data.length,
    sha256: hash('sha256', data),
    data: Buffer.from(data).toString('base64'),
  }));
  return skillSnapshotSchema.parse({
    version: 1,
    name,
    description: own.description,
    updatedAt: skill.updatedAt,
    digest: snapshotDigest({ name, dependencies, files }),
    dependencies,
    files,
  });
}

/** Of a snapshot: the same skill with the same needs has the same. */
function snapshotDigest({
  name,
  dependencies: { platforms, tools, services },
  files,
}: Pick<SkillSnapshot, 'name' | 'dependencies' | 'files'>): string {
  const needs = [platforms, tools, services].map(names => names.join(','));
  const listed = files.map(file => `${file.path}:${file.bytes}:${file.sha256}`);
  return hash('sha256', [name, ...needs, ...listed].join('\n'));
}

function dependenciesOf(files: readonly SkillFile[], body: string): Dependencies {
  const { platforms, tools, services } = declaredIn(files);
  const found = files.flatMap(({ path }) => ownValue(TOOLS_BY_ENDING, extname(path)) ?? []);
  return {
    platforms: sorted(platforms),
    tools: sorted([...tools, ...found, ...(DESKTOP_WORDS.test(body) ? [DESKTOP] : [])]),
    services: sorted(services),
  };
}

function declaredIn(files: readonly SkillFile[]): Dependencies {
  const text = textOf(files, DEPENDENCIES_FILE);
  if (text === undefined) return { platforms: [], tools: [], services: [] };
  try {
    return skillDependenciesSchema.parse(JSON.parse(text));
  } catch {
    throw invalid();
  }
}

/** In the order of their UTF-16 code units, in which every server compares them. */
function sorted<Name extends string>(names: readonly Name[]): Name[] {
  return [...new Set(names)].sort();
}

function textOf(files: readonly SkillFile[], path: string): string | undefined {
  const file = files.find(one => one.path === path);
  return file && Buffer.from(file.data).toString();
}

function invalid(): VerdalError {
  return new VerdalError('skill-export-invalid');
}
