/** The skills that a server keeps for its own agents. */
import { z } from 'zod';
import {
  remoteSkillNamesSchema,
  remoteSkillVersionsSchema,
  SERVER_SKILL_LIMITS,
  SKILL_DESCRIPTION_MAX,
  SKILL_NAME_MAX,
  SKILLS_MAX,
  skillDigestSchema,
  skillNameSchema,
} from '../../shared/skill-schema.ts';

const SYSTEM_TEXT_MAX = 131_072;

/** Why a skill can't be used on the server that has it. */
const SKILL_PROBLEMS = [
  'platform',
  'dependency-missing',
  'service-required',
  'unsupported-dependency',
] as const;

const remoteSkillSchema = z
  .strictObject({
    name: skillNameSchema,
    description: z.string().max(SKILL_DESCRIPTION_MAX),
    enabled: z.boolean(),
    /** Its version. */
    digest: skillDigestSchema,
    updatedAt: z.number().min(0),
    fileCount: z.int().min(1).max(SERVER_SKILL_LIMITS.files),
    bytes: z.int().min(0).max(SERVER_SKILL_LIMITS.bytes),
    available: z.boolean(),
    reason: z.enum(SKILL_PROBLEMS).nullable(),
    /** What it needs and the server hasn't got. */
    missing: z.array(z.string().max(SKILL_NAME_MAX)).max(32).readonly(),
  })
  .readonly();
export type RemoteSkill = z.infer<typeof remoteSkillSchema>;

export const remoteSkillsSchema = z.array(remoteSkillSchema).max(SKILLS_MAX).readonly();

/** What a server has laid out for a task, and what the agent is told of it. */
export const preparedRemoteSkillsSchema = z
  .strictObject({
    names: remoteSkillNamesSchema,
    versions: remoteSkillVersionsSchema,
    revision: skillDigestSchema,
    system: z
      .string()
      .max(SYSTEM_TEXT_MAX)
      .refine(text => new TextEncoder().encode(text).length <= SYSTEM_TEXT_MAX),
  })
  .readonly();
export type PreparedRemoteSkills = z.infer<typeof preparedRemoteSkillsSchema>;
