/** What the engine of a server tells of the files around a chat. */
import { z } from 'zod';

const PATH_MAX = 2048;
const CHANGES_MAX = 10_000;
const TEXT_MAX = 20 * 1024 ** 2;

const count = z.int().min(0);
const path = z.string().max(PATH_MAX);
const status = z.enum(['added', 'deleted', 'modified']);

const nodeSchema = z.object({
  name: z.string().min(1).max(255),
  path,
  absolute: z.string().max(4096),
  type: z.enum(['file', 'directory']),
  ignored: z.unknown(),
});
export const listingSchema = z.array(nodeSchema).max(10_000);

export const foundFilesSchema = z.array(path).max(10_000);

export const fileStatusSchema = z
  .array(z.object({ file: path, additions: count, deletions: count, status }))
  .max(100_000);

const changeSchema = z.object({
  file: path,
  before: z.string().max(TEXT_MAX).optional(),
  after: z.string().max(TEXT_MAX).optional(),
  patch: z.string().max(TEXT_MAX).optional(),
  status: status.optional(),
  additions: count,
  deletions: count,
});
export type EngineChange = z.infer<typeof changeSchema>;
export const changesSchema = z.array(changeSchema).max(CHANGES_MAX);

export const historySchema = z
  .array(
    z.object({
      info: z.object({
        role: z.string(),
        summary: z.object({ diffs: z.unknown() }).optional().catch(undefined),
      }),
    }),
  )
  .max(10_000);

export const currentProjectSchema = z.object({ vcs: z.string().optional() });
