/** The forms of what callers say about servers. */
import { z } from 'zod';

/** In millionths of a currency unit. */
export const CLOUD_TASK_BUDGET_MICROS_MAX = 100_000_000_000;
export const CLOUD_DAY_BUDGET_MICROS_MAX = 1_000_000_000_000;

/** The id of a connection, a project, an environment or another record on a server. */
export const remoteIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,128}$/);

export const remoteDirectorySchema = z
  .string()
  .refine(isRemoteDirectory, 'absolute remote POSIX directory required');

/** Where a task runs: on this computer or in a folder of a server. */
export const executionTargetSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('local') }),
  z.strictObject({
    kind: z.literal('remote'),
    connectionId: remoteIdSchema,
    directory: remoteDirectorySchema,
    projectId: remoteIdSchema.exactOptional(),
    environmentId: remoteIdSchema.exactOptional(),
    preparedImageId: remoteIdSchema.exactOptional(),
    cloudTaskScopeId: remoteIdSchema.exactOptional(),
    cloudBudgetMicros: z.int().min(1).max(CLOUD_TASK_BUDGET_MICROS_MAX).exactOptional(),
    cloudDailyBudgetMicros: z.int().min(1).max(CLOUD_DAY_BUDGET_MICROS_MAX).exactOptional(),
  }),
]);
export type ExecutionTarget = z.infer<typeof executionTargetSchema>;

function isRemoteDirectory(path: string): boolean {
  return (
    path.length <= 2048 &&
    path.startsWith('/') &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
    !/[\\\u0000-\u001f\u007f]/.test(path) &&
    !path.split('/').some(segment => segment === '.' || segment === '..')
  );
}
