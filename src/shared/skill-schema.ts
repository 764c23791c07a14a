/** The forms in which skills are named, kept and handed on. */
import { z } from 'zod';

export const SKILLS_MAX = 100;
export const SKILL_NAME_MAX = 64;
export const SKILL_DESCRIPTION_MAX = 1024;
/** The instructions, at the top of a skill's folder. */
export const SKILL_FILE = 'SKILL.md';

const PATH_BYTES_MAX = 2048;
const PATH_SEGMENTS_MAX = 9;
const NAME_BYTES_MAX = 255;
const DEPENDENCIES_MAX = 32;

/** What a snapshot may hold: one that is sent to a server, and one that stays on this computer. */
export const SERVER_SKILL_LIMITS = { files: 64, bytes: 4 * 1024 ** 2 };
export const LOCAL_SKILL_LIMITS = { files: 100_000, bytes: 256 * 1024 ** 2 };

export const skillNameSchema = z
  .string()
  .max(SKILL_NAME_MAX)
  .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/);

export const skillDigestSchema = z.string().regex(/^[a-f0-9]{64}$/);

export const remoteSkillNamesSchema = z
  .array(skillNameSchema)
  .max(SKILLS_MAX)
  .refine(names => new Set(names).size === names.length);

/** The version of each skill, as a digest of its content. */
export const remoteSkillVersionsSchema = z
  .record(skillNameSchema, skillDigestSchema)
  .refine(versions => Object.keys(versions).length <= SKILLS_MAX);

const dependencyNames = z
  .array(z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._+-]{0,63}$/))
  .max(DEPENDENCIES_MAX);

export const skillDependenciesSchema = z.strictObject({
  platforms: z.array(z.enum(['linux', 'darwin', 'win32'])).max(3),
  tools: dependencyNames,
  services: dependencyNames,
});

/** One version of a skill with all its files. */
export type SkillSnapshot = z.infer<typeof skillSnapshotSchema>;
export type SnapshotFile = SkillSnapshot['files'][number];

export const skillSnapshotSchema = snapshotSchema(SERVER_SKILL_LIMITS);
export const localSkillSnapshotSchema = snapshotSchema(LOCAL_SKILL_LIMITS);

function snapshotSchema(limits: { readonly files: number; readonly bytes: number }) {
  const file = z.strictObject({
    path: z.string().max(512).refine(safeSkillPath),
    bytes: z.int().min(0).max(limits.bytes),
    sha256: skillDigestSchema,
    data: z
      .string()
      .max(Math.ceil(limits.bytes / 3) * 4)
      .refine(isBase64),
  });
  return z.strictObject({
    version: z.literal(1),
    name: skillNameSchema,
    description: z.string().min(1).max(SKILL_DESCRIPTION_MAX),
    updatedAt: z.number().min(0),
    digest: skillDigestSchema,
    dependencies: skillDependenciesSchema,
    files: z
      .array(file)
      .min(1)
      .max(limits.files)
      .refine(files => files.reduce((sum, { bytes }) => sum + bytes, 0) <= limits.bytes)
      .refine(files => new Set(files.map(({ path }) => path)).size === files.length)
      .refine(files => files.some(({ path }) => path === SKILL_FILE)),
  });
}

/** A file of a skill that every system can keep, and that no walk passes over. */
function safeSkillPath(path: string): boolean {
  const segments = path.split('/');
  return (
    segments.length <= PATH_SEGMENTS_MAX &&
    bytesOf(path) <= PATH_BYTES_MAX &&
    segments.every(
      segment =>
        /^[^.]/.test(segment) &&
        // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
        !/[\u0000-\u001f\u007f<>:"\\|?*]|[. ]$/.test(segment) &&
        bytesOf(segment) <= NAME_BYTES_MAX,
    )
  );
}

function isBase64(text: string): boolean {
  return text.length % 4 === 0 && /^[A-Za-z0-9+/]*={0,2}$/.test(text);
}

function bytesOf(text: string): number {
  return new TextEncoder().encode(text).length;
}
