/** Jobs: tasks that a server starts by itself, also while this computer is off. */
import { z } from 'zod';
import {
  CLOUD_DAY_BUDGET_MICROS_MAX,
  CLOUD_TASK_BUDGET_MICROS_MAX,
} from '../../shared/remote-input-schema.ts';
import { remoteSkillNamesSchema, remoteSkillVersionsSchema } from '../../shared/skill-schema.ts';
import { DEFAULT_AGENT, PLAN_AGENT } from '../agent/agents.ts';
import { isScheduleSpec } from '../schedules/scheduled.ts';
import { SCHEDULED_NAME_MAX, SCHEDULED_PROMPT_MAX } from '../schedules/scheduled-tasks.ts';
import { APPROVAL_MODES, REASONING_EFFORTS } from '../tasks/task-settings.ts';
import { transferIdSchema } from './transfer-manifest.ts';

const JOBS_MAX = 1000;
const RUNS_MAX = 10_000;
const JOB_AGENTS = [DEFAULT_AGENT, PLAN_AGENT] as const;

/** Grows with every change of a job, so that nobody changes one that they haven't seen. */
export const remoteRevisionSchema = z.int().min(1);

/** Each kind with its own fields only; their bounds are those of every schedule. */
const remoteScheduleSchema = z
  .discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('manual') }),
    z.strictObject({ kind: z.literal('once'), at: z.number() }),
    z.strictObject({ kind: z.literal('interval'), minutes: z.number() }),
    z.strictObject({ kind: z.enum(['daily', 'weekdays']), time: z.string() }),
    z.strictObject({ kind: z.literal('weekly'), time: z.string(), weekday: z.number() }),
  ])
  .refine(isScheduleSpec);

const remoteTimezoneSchema = z
  .string()
  .max(100)
  .refine(isTimezone, { error: 'invalid-IANA-timezone' });

const remoteJobBudgetSchema = z.strictObject({
  currency: z.literal('RUB'),
  taskMicros: z.int().min(1).max(CLOUD_TASK_BUDGET_MICROS_MAX),
  dailyMicros: z.int().min(1).max(CLOUD_DAY_BUDGET_MICROS_MAX).exactOptional(),
});
export type RemoteJobBudget = z.infer<typeof remoteJobBudgetSchema>;

const remoteJobToolsSchema = z.strictObject({
  browser: z.boolean(),
  computerUse: z.literal(false),
  documents: z.literal(false),
  connectors: z.array(z.string().regex(/^[A-Za-z0-9_-]{1,128}$/)).max(64),
  skills: remoteSkillNamesSchema.exactOptional(),
  skillVersions: remoteSkillVersionsSchema.exactOptional(),
});

const jobDirectorySchema = z.string().min(1).max(4096);

/** What the user decides about a job. A digest of it is stored: keep the order of the fields. */
export const remoteJobDraftSchema = z
  .strictObject({
    /** The same request makes one job, however often it is sent. */
    requestId: transferIdSchema.exactOptional(),
    name: z.string().min(1).max(SCHEDULED_NAME_MAX),
    prompt: z.string().min(1).max(SCHEDULED_PROMPT_MAX),
    projectId: transferIdSchema,
    /** The provider, "/" and the model. */
    modelId: z.string().min(1).max(400),
    approvalMode: z.enum(APPROVAL_MODES),
    schedule: remoteScheduleSchema,
    timezone: remoteTimezoneSchema,
    enabled: z.boolean(),
    /** The task of this computer that the job takes over. */
    localTaskId: transferIdSchema.exactOptional(),
    cloudBudget: remoteJobBudgetSchema.exactOptional(),
    directory: jobDirectorySchema.refine(isPlainDirectory).exactOptional(),
    tools: remoteJobToolsSchema.exactOptional(),
    reasoningEffort: z.enum(REASONING_EFFORTS).nullable().exactOptional(),
    agent: z.enum(JOB_AGENTS).exactOptional(),
  })
  .readonly();
export type RemoteJobDraft = z.infer<typeof remoteJobDraftSchema>;

export const remoteJobChangeSchema = remoteJobDraftSchema
  .unwrap()
  .omit({ requestId: true, localTaskId: true })
  .readonly();
export type RemoteJobChange = z.infer<typeof remoteJobChangeSchema>;

/** As servers tell it; they may tell more. */
export const serverJobSchema = z
  .object({
    id: transferIdSchema,
    name: z.string().max(200),
    projectId: transferIdSchema,
    revision: remoteRevisionSchema,
    enabled: z.boolean(),
    /** "pending": it starts no run before it is activated. */
    ownership: z.enum(['pending', 'server', 'revoked']),
    ownershipGeneration: z.int().min(1),
    next: z.object({ at: z.number(), wallKey: z.string() }).nullable(),
    activeRun: transferIdSchema.nullable(),
    timezone: z.string().max(100),
    handoffId: transferIdSchema,
    approvalMode: z.enum(APPROVAL_MODES).default('always'),
    editable: z.boolean().exactOptional(),
    prompt: z.string().min(1).max(SCHEDULED_PROMPT_MAX).exactOptional(),
    schedule: remoteScheduleSchema.exactOptional(),
    cloudBudget: remoteJobBudgetSchema.exactOptional(),
    directory: jobDirectorySchema.exactOptional(),
    model: z
      .object({ providerID: z.string().min(1).max(128), modelID: z.string().min(1).max(200) })
      .exactOptional(),
    tools: remoteJobToolsSchema.exactOptional(),
    variant: z.enum(REASONING_EFFORTS).nullable().exactOptional(),
    agent: z.enum(JOB_AGENTS).exactOptional(),
  })
  .readonly();
export type ServerJob = z.infer<typeof serverJobSchema>;

export const serverJobsSchema = z.array(serverJobSchema).max(JOBS_MAX);

const serverRunSchema = z
  .object({
    id: transferIdSchema,
    jobId: transferIdSchema,
    /** A managed server gives each run an environment of its own. */
    environmentId: transferIdSchema.nullable(),
    sessionId: transferIdSchema.nullable(),
    state: z.enum([
      'allocating',
      'queued',
      'creating-session',
      'running',
      'awaiting',
      'unknown',
      'checkpointing',
      'done',
      'error',
      'skipped',
    ]),
    dueAt: z.number(),
    completedAt: z.number().nullable(),
    error: z.string().max(1000).nullable(),
    directory: z.string().max(4096).exactOptional(),
  })
  .readonly();
export type RemoteJobRun = z.infer<typeof serverRunSchema>;

export const serverRunsSchema = z.array(serverRunSchema).max(RUNS_MAX);

/** What the pages and the search for runs get to see of a job. */
export interface RemoteJobView
  extends Pick<
      ServerJob,
      | 'id'
      | 'name'
      | 'projectId'
      | 'revision'
      | 'enabled'
      | 'ownership'
      | 'ownershipGeneration'
      | 'activeRun'
      | 'timezone'
      | 'approvalMode'
    >,
    Partial<
      Pick<
        ServerJob,
        'editable' | 'prompt' | 'schedule' | 'cloudBudget' | 'directory' | 'tools' | 'agent'
      >
    > {
  readonly nextRunAt: number | null;
  /** The provider, "/" and the model. */
  readonly modelId?: string;
  readonly reasoningEffort?: ServerJob['variant'];
  /** The task of this computer that it took over. */
  readonly localTaskId?: string;
}

export function projectJob(job: ServerJob): RemoteJobView {
  const { next, handoffId: _, model, variant, ...same } = job;
  return {
    ...same,
    nextRunAt: next?.at ?? null,
    ...(model && { modelId: `${model.providerID}/${model.modelID}` }),
    ...(variant !== undefined && { reasoningEffort: variant }),
  };
}

function isTimezone(name: string): boolean {
  if (name.trim() === '') return false;
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
  } catch {
    return false;
  }
}

function isPlainDirectory(path: string): boolean {
  return path.startsWith('/') && !path.includes('\0') && !path.split('/').includes('..');
}
