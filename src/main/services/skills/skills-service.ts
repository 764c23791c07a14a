/** The skills that the user writes, or brings over from other agent applications, for the agents. */
import { lstatSync } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { composeSkill, parseSkill, skillDraftProblem } from '../../../domain/skills/skill-text.ts';
import {
  type SkillDraft,
  type SkillImportScan,
  type SkillInfo,
  skillName,
} from '../../../domain/skills/skills.ts';
import { replaceTextFile } from '../../../shared/node/replace-text-file.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import {
  LOCAL_SKILL_LIMITS,
  remoteSkillNamesSchema,
  SERVER_SKILL_LIMITS,
  SKILL_FILE,
  SKILLS_MAX,
  type SkillSnapshot,
} from '../../../shared/skill-schema.ts';
import type { AgentSkills, SkillFile } from '../agent/agent-options.ts';
import { copySkill } from './copy-skill.ts';
import { assertUsable, exportSkill, type SkillLimits } from './export-skill.ts';
import { handOutSkills } from './hand-out-skills.ts';
import { importFolder, installSkill, settleInstalls } from './install-skill.ts';
import { type FoundSkill, type SkillHomes, scanSkillImports } from './scan-skill-imports.ts';
import { isRealFolder, readSkillFile, walkSkill } from './skill-files.ts';
import { alsoCalled, changeSkillState, readSkillState, withoutSkill } from './skill-state.ts';
import { SkillVersions } from './skill-versions.ts';

export interface SkillsOptions {
  readonly homes: () => SkillHomes;
  /** The versions that stored chats and schedules name. */
  readonly inUse?: () => ReadonlySet<string>;
}

export class SkillsService implements AgentSkills {
  readonly #folder: string;
  readonly #stateFile: string;
  readonly #homes: () => SkillHomes;
  readonly #versions: SkillVersions;
  readonly #queue = new SerialQueue();
  #revision = 0;

  constructor(profile: string, { homes, inUse }: SkillsOptions) {
    const root = resolve(profile);
    this.#folder = join(root, 'skills');
    this.#stateFile = join(root, 'skills.json');
    this.#homes = homes;
    this.#versions = new SkillVersions(join(root, 'skill-snapshots'), inUse);
  }

  revision(): number {
    return this.#revision;
  }

  async list(): Promise<readonly SkillInfo[]> {
    const { disabled, sources } = await readSkillState(this.#stateFile);
    const skills = await Promise.all(
      (await this.#readable()).map(async ({ name, text }) => {
        const folder = join(this.#folder, name);
        const walk = await walkSkill(folder).catch(() => null);
        const status = lstatSync(join(folder, SKILL_FILE), { throwIfNoEntry: false });
        // Removed or renamed meanwhile.
        if (!status) return [];
        return {
          name,
          description: parseSkill(text).description,
          enabled: !disabled.includes(name),
          source: sources[name] ?? 'user',
          extraFiles: Math.max((walk?.files.length ?? 0) - 1, 0),
          updatedAt: status.mtimeMs,
        } satisfies SkillInfo;
      }),
    );
    return skills.flat();
  }

  /** The names of those in the list that are switched on, without a look at their other files. */
  async enabled(): Promise<readonly string[]> {
    const { disabled } = await readSkillState(this.#stateFile);
    const names = (await this.#readable()).map(({ name }) => name);
    return names.filter(name => !disabled.includes(name));
  }

  async read(name: string): Promise<SkillDraft | null> {
    const text = await readSkillFile(join(await this.#folderOf(name), SKILL_FILE));
    if (text === null) return null;
    const { description, body } = parseSkill(text);
    return { name, description, body };
  }

  /** `previous` is the name of the skill that is edited; null makes a new one. */
  save(previous: string | null, draft: SkillDraft): Promise<void> {
    return this.#change(async () => {
      if (skillDraftProblem(draft)) throw new Error('skill-draft-invalid');
      await readSkillState(this.#stateFile);
      await this.#prepare();
      if (previous === null) await this.#create(draft);
      else await this.#edit(previous, draft);
    });
  }

  remove(name: string): Promise<void> {
    return this.#change(async () => {
      await rm(await this.#folderOf(name), { recursive: true });
      await changeSkillState(this.#stateFile, state => withoutSkill(state, name));
    });
  }

  setEnabled(name: string, enabled: boolean): Promise<void> {
    return this.#change(async () => {
      await this.#folderOf(name);
      await changeSkillState(this.#stateFile, ({ disabled, sources }) => {
        const others = disabled.filter(one => one !== name);
        const isOff = disabled.includes(name);
        return { disabled: enabled ? others : isOff ? disabled : [...disabled, name], sources };
      });
    });
  }

  async scanImports(): Promise<SkillImportScan> {
    const { sources, items } = await this.#scan();
    return { sources, items };
  }

  /** One after another: those that came before a failure stay. */
  importSkills(keys: readonly string[]): Promise<readonly string[]> {
    return this.#queue.run(COLLECTION, async () => {
      const { folders } = await this.#scan();
      await this.#prepare();
      const imported: string[] = [];
      for (const key of new Set(keys)) {
        const found = folders.get(key);
        if (found && (await this.#import(found))) imported.push(found.name);
      }
      return imported;
    });
  }

  /** Freezes the chosen skills, or all that are enabled, and gives the digest of each. */
  async pin(names?: readonly string[]): Promise<Readonly<Record<string, string>>> {
    const chosen = names && remoteSkillNamesSchema.parse(names);
    return this.#queue.run(COLLECTION, async () => {
      const skills = (await this.list()).filter(({ enabled }) => enabled);
      await this.#versions.prepare();
      const versions: [string, string][] = [];
      for (const name of chosen ?? skills.map(skill => skill.name)) {
        const skill = skills.find(one => one.name === name);
        if (!skill) throw new Error('skill-selection-unavailable');
        const files = await this.snapshotFiles(name, LOCAL_SKILL_LIMITS);
        assertUsable(name, files);
        versions.push([name, await this.#versions.keep(skill, files)]);
      }
      return Object.fromEntries(versions);
    });
  }

  /** For the folder of a chat: the pinned versions, the chosen skills, or all that are enabled. */
  files(
    names?: readonly string[],
    versions?: Readonly<Record<string, string>>,
  ): Promise<readonly SkillFile[]> {
    return handOutSkills(this, this.#folder, names, versions);
  }

  async snapshotFiles(
    name: string,
    limits: SkillLimits = SERVER_SKILL_LIMITS,
  ): Promise<readonly SkillFile[]> {
    return exportSkill(await this.#folderOf(name), limits);
  }

  readSnapshot(name: string, digest: string): Promise<SkillSnapshot> {
    return this.#versions.read(name, digest);
  }

  #change(work: () => Promise<void>): Promise<void> {
    return this.#queue.run(COLLECTION, async () => {
      await work();
      this.#revision += 1;
    });
  }

  async #prepare(): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    if (!(await isRealFolder(this.#folder))) throw new Error('skills-folder-unsafe');
    await settleInstalls(this.#folder);
  }

  async #names(): Promise<readonly string[]> {
    if (!(await isRealFolder(this.#folder))) return [];
    const entries = await readdir(this.#folder, { withFileTypes: true });
    return entries
      .filter(entry => entry.isDirectory() && skillName(entry.name) === entry.name)
      .map(({ name }) => name);
  }

  /** By name, with their instructions. */
  async #readable(): Promise<readonly { readonly name: string; readonly text: string }[]> {
    const names = (await this.#names()).toSorted((one, other) => one.localeCompare(other));
    const skills = await Promise.all(
      names.map(async name => {
        const text = await readSkillFile(join(this.#folder, name, SKILL_FILE)).catch(() => null);
        return text === null ? [] : { name, text };
      }),
    );
    return skills.flat();
  }

  async #folderOf(name: string): Promise<string> {
    if (skillName(name) !== name) throw new Error('skill-name-invalid');
    const folder = join(this.#folder, name);
    if (!(await isRealFolder(folder))) throw new Error('skill-not-found');
    return folder;
  }

  async #create(draft: SkillDraft): Promise<void> {
    const folder = join(this.#folder, draft.name);
    if (await isRealFolder(folder)) throw new Error('skill-name-taken');
    if ((await this.#names()).length >= SKILLS_MAX) throw new Error('skills-limit-reached');
    await mkdir(folder);
    try {
      await replaceTextFile(join(folder, SKILL_FILE), composeSkill(draft));
    } catch (error) {
      await rm(folder, { recursive: true, force: true }).catch(() => {});
      throw error;
    }
  }

  async #edit(previous: string, draft: SkillDraft): Promise<void> {
    const folder = await this.#folderOf(previous);
    const former = await readSkillFile(join(folder, SKILL_FILE));
    const text = composeSkill(draft, former === null ? '' : parseSkill(former).extra);
    if (draft.name === previous) return replaceTextFile(join(folder, SKILL_FILE), text);
    const target = join(this.#folder, draft.name);
    if (await isRealFolder(target)) throw new Error('skill-name-taken');
    await this.#rename(previous, draft.name, { former, text });
  }

  /**
   * A crash leaves the skill whole under one of its names: what is kept of it stands under both until
   * its folder has moved.
   */
  async #rename(
    previous: string,
    name: string,
    { former, text }: { readonly former: string | null; readonly text: string },
  ): Promise<void> {
    const folder = join(this.#folder, previous);
    const file = join(folder, SKILL_FILE);
    await changeSkillState(this.#stateFile, state => alsoCalled(state, previous, name));
    try {
      await replaceTextFile(file, text);
      try {
        await rename(folder, join(this.#folder, name));
      } catch (error) {
        if (former !== null) await replaceTextFile(file, former);
        throw error;
      }
    } catch (error) {
      await changeSkillState(this.#stateFile, state => withoutSkill(state, name));
      throw error;
    }
    await changeSkillState(this.#stateFile, state => withoutSkill(state, previous));
  }

  async #scan() {
    return scanSkillImports(this.#homes(), await this.#names().catch(() => []));
  }

  async #import({ folder, name, source, text }: FoundSkill): Promise<boolean> {
    const isNew = !(await isRealFolder(join(this.#folder, name)));
    if (isNew && (await this.#names()).length >= SKILLS_MAX)
      throw new Error('skills-limit-reached');
    const walk = await walkSkill(folder);
    if (walk.tooDeep || walk.tooLarge) return false;
    const copy = importFolder(this.#folder);
    try {
      await copySkill(walk.files, copy);
      const { name: ownName, description, body, extra } = parseSkill(text);
      if (ownName !== name) {
        const draft = { name, description, body };
        await replaceTextFile(join(copy, SKILL_FILE), composeSkill(draft, extra));
      }
      await installSkill(this.#folder, name, copy, () =>
        changeSkillState(this.#stateFile, state => {
          const { disabled, sources } = withoutSkill(state, name);
          return { disabled, sources: { ...sources, [name]: source } };
        }),
      );
    } finally {
      await rm(copy, { recursive: true, force: true });
    }
    this.#revision += 1;
    return true;
  }
}

/** All changes go one after another. */
const COLLECTION = 'collection';
