/** The answers of the operations on snapshots, for the table of the worker. */
import { z } from 'zod';

const folder = z.string();
const commit = z.string().regex(/^[0-9a-f]{40}$/);

const reply = <Value extends z.ZodType>(value: Value) =>
  z.object({ value, notes: z.array(z.string()) });

export const snapshotFolder = z.union([
  z.object({ folder, commit, skipped: z.array(z.string()).optional() }),
  z.object({ folder, commit: z.null(), reason: z.enum(['too-many-files', 'unreadable']) }),
]);

const snapshotChange = z.object({
  folder,
  file: z.string(),
  path: z.string(),
  kind: z.enum(['added', 'modified', 'deleted']),
  unkept: z.literal(true).optional(),
});

export const snapshotReplies = {
  taken: reply(snapshotFolder),
  changes: reply(z.array(snapshotChange)),
  keptChanges: reply(z.object({ changes: z.array(snapshotChange), kept: commit.nullable() })),
  before: reply(z.instanceof(Uint8Array).nullable()),
  left: reply(z.array(z.string())),
};
