/** The skills of a server: kept whole, and laid out in the home of its agents for those who may use them. */
import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import type { RemoteSkill } from '../../../src/domain/servers/server-skills.ts';
import {
  remoteSkillNamesSchema,
  remoteSkillVersionsSchema,
  SKILL_FILE,
  SKILLS_MAX,
  type SkillSnapshot,
  skillNameSchema,
  skillSnapshotSchema,
} from '../../../src/shared/skill-schema.ts';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import { GUEST_HOME, GUEST_PATH } from '../box.ts';
import { sha256 } from '../manifest.ts';
import { handedOver } from './handed-over.ts';

const FOLDER = 'skills';
/** Every engine of ours brings it along. */
const OWN_TOOLS = ['node'];

const keptSchema = z.object({ enabled: z.boolean(), snapshot: skillSnapshotSchema });
type KeptSkill = z.infer<typeof keptSchema>;

const nameSchema = z.object({ name: skillNameSchema });
const choiceSchema = z.object({
  names: remoteSkillNamesSchema.optional(),
  versions: remoteSkillVersionsSchema.optional(),
});

export class Skills {
  readonly #home: string;
  readonly #kept: KeptState<KeptSkill[]>;

  constructor(folder: string, home: string) {
    this.#home = home;
    this.#kept = new KeptState(join(folder, 'skills.json'), z.array(keptSchema), []);
  }

  readonly operations = {
    'skills.list': () => this.#kept.value.map(listed),

    'skills.publish': (payload: unknown) =>
      this.#keep(parsed(z.object({ snapshot: skillSnapshotSchema }), payload).snapshot),

    'skills.save': async (payload: unknown) => {
      const { name } = parsed(nameSchema, payload);
      return this.#keep(
        parsed(skillSnapshotSchema, await handedOver(this.#home, `tarn_skill_${name}`)),
      );
    },

    'skills.set-enabled': (payload: unknown) => {
      const { name, enabled } = parsed(nameSchema.extend({ enabled: z.boolean() }), payload);
      this.#known(name).enabled = enabled;
      this.#kept.save();
      return { enabled };
    },

    'skills.remove': (payload: unknown) => {
      const skill = this.#known(parsed(nameSchema, payload).name);
      this.#kept.value.splice(this.#kept.value.indexOf(skill), 1);
      this.#kept.save();
      return { removed: true };
    },

    'skills.prepare': async (payload: unknown) => {
      const { names, versions } = parsed(choiceSchema, payload);
      const usable = this.#kept.value.filter(skill => skill.enabled && listed(skill).available);
      const wanted = names ?? (versions ? Object.keys(versions) : undefined);
      const chosen = wanted
        ? usable.filter(({ snapshot }) => wanted.includes(snapshot.name))
        : usable;
      if (wanted && chosen.length < wanted.length) {
        throw new Refusal(409, 'skill-selection-unavailable');
      }
      const prepared = chosen.map(({ snapshot }) => [snapshot.name, snapshot.digest] as const);
      for (const [name, digest] of prepared) {
        if (versions?.[name] !== undefined && versions[name] !== digest) {
          throw new Refusal(409, 'skill-version-mismatch');
        }
      }
      const lines = await Promise.all(chosen.map(({ snapshot }) => this.#layOut(snapshot)));
      const text = ['Skills, each to be read before a task that it fits:', ...lines].join('\n');
      return {
        names: prepared.map(([name]) => name),
        versions: Object.fromEntries(prepared),
        revision: sha256(JSON.stringify(prepared)),
        system: lines.length > 0 ? text : '',
      };
    },
  };

  /** Gives the line by which agents find it. */
  async #layOut({ name, digest, description, files }: SkillSnapshot): Promise<string> {
    const place = join(FOLDER, digest, name);
    for (const { path, data } of files) {
      const file = join(this.#home, place, path);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, data, 'base64');
    }
    return `- ${name}: ${description} (${join(GUEST_HOME, place, SKILL_FILE)})`;
  }

  #keep(snapshot: SkillSnapshot) {
    const { name, digest, dependencies, files } = snapshot;
    const { platforms, tools, services } = dependencies;
    const isWhole = files.every(({ data, bytes, sha256: hash }) => {
      const content = Buffer.from(data, 'base64');
      return content.length === bytes && sha256(content) === hash;
    });
    const contents = files.map(file => `${file.path}:${file.bytes}:${file.sha256}`);
    const signed = [name, `${platforms}`, `${tools}`, `${services}`, ...contents].join('\n');
    if (!isWhole || sha256(signed) !== digest) throw new Refusal(400, 'skill-content-mismatch');
    const { value } = this.#kept;
    const known = value.find(skill => skill.snapshot.name === name);
    if (!known && value.length >= SKILLS_MAX) throw new Refusal(409, 'skill-store-limit');
    if (known) known.snapshot = snapshot;
    else value.push({ enabled: true, snapshot });
    this.#kept.save();
    return { digest };
  }

  #known(name: string): KeptSkill {
    const skill = this.#kept.value.find(({ snapshot }) => snapshot.name === name);
    if (!skill) throw new Refusal(404, 'skill-not-found');
    return skill;
  }
}

function listed({ enabled, snapshot }: KeptSkill): RemoteSkill {
  const { name, description, digest, updatedAt, files, dependencies } = snapshot;
  const missing = dependencies.tools.filter(tool => !hasTool(tool));
  const reason = problemOf(dependencies, missing);
  return {
    ...{ name, description, enabled, digest, updatedAt, missing, reason },
    fileCount: files.length,
    bytes: files.reduce((sum, file) => sum + file.bytes, 0),
    available: reason === null,
  };
}

function problemOf(
  { platforms, services }: SkillSnapshot['dependencies'],
  missing: readonly string[],
): RemoteSkill['reason'] {
  if (platforms.length > 0 && !platforms.includes('linux')) return 'platform';
  if (missing.includes('desktop-only')) return 'unsupported-dependency';
  if (missing.length > 0) return 'dependency-missing';
  return services.length > 0 ? 'service-required' : null;
}

function hasTool(tool: string): boolean {
  if (OWN_TOOLS.includes(tool)) return true;
  return GUEST_PATH.split(':').some(folder => existsSync(join(folder, tool)));
}
