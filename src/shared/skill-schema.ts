/** The forms of the skills that a task names. */
import { z } from 'zod';

export const SKILLS_MAX = 100;
export const SKILL_NAME_MAX = 64;

export const skillNameSchema = z
  .string()
  .max(SKILL_NAME_MAX)
  .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/);

export const remoteSkillNamesSchema = z
  .array(skillNameSchema)
  .max(SKILLS_MAX)
  .refine(names => new Set(names).size === names.length);

/** The version of each skill, as a digest of its content. */
export const remoteSkillVersionsSchema = z
  .record(skillNameSchema, z.string().regex(/^[a-f0-9]{64}$/))
  .refine(versions => Object.keys(versions).length <= SKILLS_MAX);
