/** The settings of a chat on another computer, with what can be chosen for them there. */
import { z } from 'zod';
import type { RouterModel } from '../account/router-records.ts';
import { type ModelVendor, VENDOR_LABEL } from '../models/model-vendor.ts';
import { CONNECTOR_URL_MAX, CUSTOM_AGENTS_MAX } from '../settings/settings-document.ts';
import { executionTargetOf, REASONING_EFFORTS, type TaskSettings } from '../tasks/task-settings.ts';

const MODELS_MAX = 3000;
const LISTED_MAX = 1000;
const DESCRIPTION_MAX = 20_000;

const label = z.string().max(4096);
const amount = z.number().min(0);
const effort = z.enum(REASONING_EFFORTS);
const osPermission = z.enum(['granted', 'missing', 'not-applicable']);

const model = z
  .object({
    id: label,
    name: label,
    vendor: z.enum(Object.keys(VENDOR_LABEL) as [ModelVendor, ...ModelVendor[]]),
    description: z.string().max(DESCRIPTION_MAX),
    contextLength: amount,
    maxOutputTokens: amount,
    pricing: z.object({ prompt: label, completion: label }),
    tools: z.boolean(),
    images: z.boolean(),
    reasoningEfforts: z.array(effort).max(REASONING_EFFORTS.length),
    available: z.boolean(),
    free: z.boolean().exactOptional(),
    freeOf: label.exactOptional(),
    default: z.boolean().exactOptional(),
  })
  .transform(
    ({ free, default: isDefault, ...fields }): RouterModel => ({
      ...fields,
      ...(free && { free }),
      ...(isDefault && { default: isDefault }),
    }),
  );

const sessionInfo = z.object({
  workFolder: label.exactOptional(),
  cost: amount.exactOptional(),
  tokens: z.object({ input: amount, output: amount }).exactOptional(),
  settings: z.unknown(),
  models: z.array(model).max(MODELS_MAX),
  connectors: z
    .array(
      z.object({
        id: label,
        name: label,
        enabled: z.boolean(),
        status: z.enum(['unknown', 'connected', 'auth-required', 'error']),
        url: z.string().max(CONNECTOR_URL_MAX),
      }),
    )
    .max(LISTED_MAX),
  skills: z
    .array(z.object({ name: label, description: label, enabled: z.boolean() }))
    .max(LISTED_MAX),
  agents: z
    .array(
      z.object({
        id: label,
        name: label,
        description: label,
        modelId: label.nullable(),
        reasoningEffort: effort.nullable().exactOptional(),
        use: z.enum(['primary', 'subagent', 'both']),
        canEdit: z.boolean(),
      }),
    )
    .max(CUSTOM_AGENTS_MAX),
  platform: z.enum(['win32', 'darwin', 'linux']),
  sandbox: z.looseObject({
    kind: z.enum(['idle', 'preparing', 'ready', 'crashed', 'unsupported']),
  }),
  permissions: z.object({ screenRecording: osPermission, accessibility: osPermission }),
});

export type PeerSessionInfo = Omit<z.infer<typeof sessionInfo>, 'settings'> & {
  readonly settings: TaskSettings;
};

/** `readSettings` is the gate that settings pass wherever they enter. */
export function parseSessionInfo(
  value: unknown,
  readSettings: (value: unknown) => TaskSettings,
): PeerSessionInfo {
  const info = sessionInfo.parse(value);
  const settings = readSettings(info.settings);
  // A task on a server is driven there, not through the computer that lists it.
  if (executionTargetOf(settings).kind !== 'local') throw new Error('remote-chat');
  return { ...info, settings };
}
