/** What the managed cloud keeps for the user's projects. */
import { z } from 'zod';
import { transferDigestSchema } from './transfer-manifest.ts';

const STORED_OBJECT_BYTES_MAX = 10 * 1024 ** 3;

export const cloudStorageEntrySchema = z
  .strictObject({
    id: transferDigestSchema,
    kind: z.enum([
      'history',
      'checkpoint',
      'result',
      'manifest',
      'backup',
      'emergency',
      'prepared',
    ]),
    /** The SHA-256 of its content. */
    hash: transferDigestSchema,
    bytes: z.int().min(0).max(STORED_OBJECT_BYTES_MAX),
    state: z.enum(['uploading', 'committed', 'tombstoned', 'deleted']),
    createdAt: z.number().min(0),
    expiresAt: z.number().min(0),
    /** There is no other copy: it may not be deleted. */
    soleCopy: z.boolean(),
  })
  .readonly();
export type CloudStorageEntry = z.infer<typeof cloudStorageEntrySchema>;
