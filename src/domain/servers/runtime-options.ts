/** What the engine of a server is told for a task: the user's own agents, and the language tools. */
import { z } from 'zod';
import {
  type LanguageTools,
  languageToolsSchema,
  PROFILE_NUMBER_BOUNDS,
} from '../../shared/agent-options-schema.ts';
import { isRecord, ownValue } from '../../shared/unknown-values.ts';
import { languageToolsConfig } from '../language-tools/language-tools.ts';
import type { EnginePermissions } from '../permissions/permission-policy.ts';
import { REASONING_EFFORTS } from '../tasks/task-settings.ts';

/** Engines of servers know no other agents by these names, so rules about others would be in vain. */
export const REMOTE_TASK_PATTERNS = ['*', 'general', 'explore'] as const;

const DEPTH_MAX = 32;
const ENTRIES_MAX = 128;
const TOOL_NAME = /^[a-zA-Z][a-zA-Z0-9_*-]{0,127}$/;

/** The engine would fill in variables and files of the server. */
const plainText = (max: number, min = 0) =>
  z
    .string()
    .min(min)
    .max(max)
    .refine(text => !text.includes('\0') && !/\{(?:env|file):/.test(text));

const actionSchema = z.enum(['allow', 'ask', 'deny']);

const patternsSchema = <Pattern extends z.core.$ZodRecordKey>(pattern: Pattern) =>
  z
    .unknown()
    // A record would drop it without a word.
    .refine(value => !isRecord(value) || !Object.hasOwn(value, '__proto__'), {
      error: 'unsupported native permission pattern',
    })
    .pipe(z.partialRecord(pattern, actionSchema))
    .refine(patterns => Object.keys(patterns).length <= ENTRIES_MAX);

const argumentsSchema = z.union([actionSchema, patternsSchema(plainText(512, 1))]).exactOptional();

const permissionSchema = z
  .object({
    bash: argumentsSchema,
    edit: argumentsSchema,
    read: argumentsSchema,
    list: argumentsSchema,
    glob: argumentsSchema,
    grep: argumentsSchema,
    skill: argumentsSchema,
    task: z.union([actionSchema, patternsSchema(z.enum(REMOTE_TASK_PATTERNS))]).exactOptional(),
    webfetch: actionSchema.exactOptional(),
    question: actionSchema.exactOptional(),
  })
  .catchall(z.literal('deny'))
  .refine(permission => {
    const names = Object.keys(permission);
    return names.length <= ENTRIES_MAX && names.every(name => TOOL_NAME.test(name));
  });

const { temperature, topP, maxSteps } = PROFILE_NUMBER_BOUNDS;

const definitionSchema = z.strictObject({
  mode: z.enum(['primary', 'subagent', 'all']),
  hidden: z.literal(true),
  description: plainText(300),
  prompt: plainText(40_000),
  model: plainText(400, 1).exactOptional(),
  variant: z.enum(REASONING_EFFORTS).exactOptional(),
  temperature: z.number().min(temperature.min).max(temperature.max).exactOptional(),
  top_p: z.number().min(topP.min).max(topP.max).exactOptional(),
  steps: z.int().min(maxSteps.min).max(maxSteps.max).exactOptional(),
  permission: permissionSchema,
  tools: z
    .record(z.string().regex(TOOL_NAME), z.literal(false))
    .refine(tools => Object.keys(tools).length <= 96)
    .exactOptional(),
});
/** The engine's own form of permissions can't be told by a type that also tells the known tools. */
export type RemoteAgentConfig = Readonly<Omit<z.infer<typeof definitionSchema>, 'permission'>> & {
  readonly permission: EnginePermissions;
};

export const runtimeOptionsSchema = z.strictObject({
  definitions: z
    .record(z.string().regex(/^tarn-profile-[a-f0-9]{32}$/), definitionSchema)
    .refine(definitions => Object.keys(definitions).length <= 32),
  languageTools: languageToolsSchema.omit({ autoDownload: true }).exactOptional(),
  /** Only tell whether they are in force. */
  verifyOnly: z.literal(true).exactOptional(),
});
export interface RuntimeOptions {
  readonly definitions: Readonly<Record<string, RemoteAgentConfig>>;
  readonly languageTools?: LanguageTools;
  readonly verifyOnly?: true;
}

export interface OptionsUpdate {
  /**
   * What has to go first: an update only ever adds to an object, and an engine fails to put one in the
   * place of a flag.
   */
  readonly cleared: Readonly<Record<string, null>> | null;
  readonly config: Readonly<Record<string, unknown>>;
}

/** What an engine with that configuration has to be told; null when the options are in force. */
export function optionsUpdate(
  config: Readonly<Record<string, unknown>>,
  { definitions, languageTools }: Pick<RuntimeOptions, 'definitions' | 'languageTools'>,
): OptionsUpdate | null {
  const known = isRecord(config.agent) ? config.agent : {};
  const missing = Object.entries(definitions).filter(
    ([name, definition]) => !sameDefinition(ownValue(known, name), definition),
  );
  const tools = Object.entries(languageTools ? languageToolsConfig(languageTools) : {});
  const differing = tools.filter(
    ([key, value]) => runtimeCanonicalJson(config[key]) !== runtimeCanonicalJson(value),
  );
  if (missing.length + differing.length === 0) return null;
  const cleared = differing.filter(([key, value]) => isRecord(value) && config[key] !== undefined);
  return {
    cleared: cleared.length > 0 ? Object.fromEntries(cleared.map(([key]) => [key, null])) : null,
    config: {
      ...(missing.length > 0 && { agent: Object.fromEntries(missing) }),
      ...Object.fromEntries(differing),
    },
  };
}

/** One text for each value. Of patterns the last one that matches decides, so they keep their order. */
export function runtimeCanonicalJson(value: unknown): string {
  return canonical(value, 0, 'sorted');
}

type Order = 'sorted' | 'tools' | 'patterns';

function canonical(value: unknown, depth: number, order: Order): string {
  if (depth > DEPTH_MAX) throw new Error('runtime-options-too-deep');
  if (Array.isArray(value)) {
    return `[${value.map(entry => canonical(entry, depth + 1, 'sorted')).join(',')}]`;
  }
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null';
  const keys = Object.keys(value);
  const members = (order === 'patterns' ? keys : keys.sort()).map(key => {
    const inner = order === 'tools' ? 'patterns' : key === 'permission' ? 'tools' : 'sorted';
    return `${JSON.stringify(key)}:${canonical(value[key], depth + 1, inner)}`;
  });
  return `{${members.join(',')}}`;
}

/** Engines tell empty options of an agent that has none. */
function sameDefinition(one: unknown, other: unknown): boolean {
  return runtimeCanonicalJson(withoutOptions(one)) === runtimeCanonicalJson(withoutOptions(other));
}

function withoutOptions(definition: unknown): unknown {
  if (!isRecord(definition)) return definition;
  const { options, ...others } = definition;
  return isRecord(options) && Object.keys(options).length === 0 ? others : definition;
}
