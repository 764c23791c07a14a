/** The forms of what the user sets for agents: rules, tools, model numbers and commands. */
import { z } from 'zod';

export const PERMISSION_TOOLS = [
  'bash',
  'edit',
  'read',
  'list',
  'glob',
  'grep',
  'webfetch',
  'task',
  'skill',
] as const;
export const PERMISSION_RULES_MAX = 64;
export const PERMISSION_PATTERN_MAX = 512;
export const LANGUAGE_PROGRAMS_PER_KIND_MAX = 16;
export const TASK_COMMANDS_MAX = 64;
export const TASK_COMMAND_NAME = /^[a-zA-Z][a-zA-Z0-9_-]*$/;
export const TASK_COMMAND_NAME_MAX = 48;
export const TASK_COMMAND_DESCRIPTION_MAX = 300;
export const TASK_COMMAND_TEMPLATE_MAX = 20_000;
export const PROFILE_NUMBER_BOUNDS = {
  temperature: { min: 0, max: 2 },
  topP: { min: 0, max: 1 },
  maxSteps: { min: 1, max: 1000 },
} as const;

/** The engine would replace these by a variable or a file of this computer. */
const hasNoSubstitution = (text: string) => !/\{(?:env|file):/.test(text);

/** Names of tools, or patterns of them, that an agent may not use. */
export const disabledToolsSchema = z
  .array(z.string().regex(/^[a-zA-Z][a-zA-Z0-9_*-]{0,127}$/))
  .max(64);

const { temperature, topP, maxSteps } = PROFILE_NUMBER_BOUNDS;
export const profileNumbersSchema = z.object({
  temperature: z.number().min(temperature.min).max(temperature.max).exactOptional(),
  topP: z.number().min(topP.min).max(topP.max).exactOptional(),
  maxSteps: z.int().min(maxSteps.min).max(maxSteps.max).exactOptional(),
});

export const permissionPatternSchema = z
  .string()
  .trim()
  .min(1)
  .max(PERMISSION_PATTERN_MAX)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
  .refine(text => !/[\u0000-\u001f]/.test(text) && hasNoSubstitution(text));

export const permissionRulesSchema = z
  .array(
    z.strictObject({
      tool: z.enum(PERMISSION_TOOLS),
      pattern: permissionPatternSchema,
      action: z.enum(['allow', 'ask', 'deny']),
    }),
  )
  .max(PERMISSION_RULES_MAX);
export type PermissionRule = z.infer<typeof permissionRulesSchema>[number];

const programWordSchema = z
  .string()
  .min(1)
  .max(2048)
  .refine(word => !word.includes('\0') && hasNoSubstitution(word));
const programIdSchema = z.string().regex(/^[a-zA-Z][a-zA-Z0-9_-]{0,63}$/);
const extensionSchema = z.string().regex(/^\.[a-zA-Z0-9]+$/);

/** A language server or a formatter. */
const programSchema = z.strictObject({
  id: programIdSchema,
  command: z.array(programWordSchema).min(1).max(32).exactOptional(),
  extensions: z.array(extensionSchema).max(32),
});

const serverSchema = programSchema.extend({
  command: z.array(programWordSchema).min(1).max(32),
  extensions: z.array(extensionSchema).min(1).max(32),
});

export const languageToolsSchema = z.strictObject({
  lspEnabled: z.boolean(),
  formattersEnabled: z.boolean(),
  autoDownload: z.boolean().exactOptional(),
  servers: z
    .array(serverSchema)
    .max(LANGUAGE_PROGRAMS_PER_KIND_MAX)
    .refine(programs => areDistinct(programs, 'id'), 'duplicate-program-id'),
  formatters: z
    .array(programSchema)
    .max(LANGUAGE_PROGRAMS_PER_KIND_MAX)
    .refine(programs => areDistinct(programs, 'id'), 'duplicate-program-id'),
});
export type LanguageTools = z.infer<typeof languageToolsSchema>;

/** The slash commands that the user made. */
export const taskCommandsSchema = z
  .array(
    z.strictObject({
      id: z.string().regex(/^[a-zA-Z0-9_-]{1,64}$/),
      name: z.string().max(TASK_COMMAND_NAME_MAX).regex(TASK_COMMAND_NAME),
      description: z.string().max(TASK_COMMAND_DESCRIPTION_MAX),
      template: z.string().trim().min(1).max(TASK_COMMAND_TEMPLATE_MAX),
      agent: z
        .string()
        .regex(/^[a-zA-Z0-9_.:-]{1,128}$/)
        .exactOptional(),
      modelId: z.string().min(1).max(200).exactOptional(),
    }),
  )
  .max(TASK_COMMANDS_MAX)
  .refine(
    commands => areDistinct(commands, 'id') && areDistinct(commands, 'name'),
    'duplicate-command',
  );
export type TaskCommand = z.infer<typeof taskCommandsSchema>[number];

function areDistinct<Key extends string>(
  records: readonly Readonly<Record<Key, string>>[],
  key: Key,
): boolean {
  return new Set(records.map(record => record[key])).size === records.length;
}
