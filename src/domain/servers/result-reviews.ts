/** What a task on a managed server has made of a folder, on its way back to this computer. */
import { z } from 'zod';
import type { RemoteEnvironment } from './environments.ts';
import type { TransferGrant } from './transfer-grants.ts';
import { transferDigestSchema, transferIdSchema, transferPathSchema } from './transfer-manifest.ts';

const digest = transferDigestSchema.nullable();
/** Null where there is no file. */
const executable = z.boolean().nullable();

const reviewFileSchema = z
  .strictObject({
    path: transferPathSchema,
    /** What applying the result does to the file. */
    disposition: z.enum(['unchanged', 'create', 'delete', 'replace', 'merge', 'conflict']),
    /** Why it can't be applied. */
    reason: z.string().nullable(),
    /** The file as it was copied to the server, as it is here, and as the server has it. */
    ...{ base: digest, local: digest, remote: digest },
    ...{ baseExecutable: executable, localExecutable: executable, remoteExecutable: executable },
  })
  .readonly();
export type ReviewFile = z.infer<typeof reviewFileSchema>;

export const resultReviewSchema = z
  .strictObject({
    id: transferIdSchema,
    grantId: transferIdSchema,
    createdAt: z.int(),
    files: z.array(reviewFileSchema).readonly(),
    state: z.enum(['review', 'applying', 'applied', 'conflict']),
    /** Windows keeps no such permission. */
    executableMode: z.enum(['posix', 'unsupported']),
  })
  .readonly();
export type ResultReview = z.infer<typeof resultReviewSchema>;

/** A path whose outcome isn't known is in neither list. */
export interface ApplyOutcome {
  readonly applied: readonly string[];
  /** They are left as the user has them. */
  readonly conflicts: readonly string[];
  readonly recoveryId: string;
}

/** Results that were applied, or were being applied when the application ended. */
export interface RecoveryEntry {
  readonly id: string;
  readonly state: 'applying' | 'complete' | 'recovery-required';
  readonly paths: readonly string[];
}

export function isApplicable({ disposition }: ReviewFile): boolean {
  return disposition !== 'conflict' && disposition !== 'unchanged';
}

/** Whether the environment's result can be compared with the copy that the grant allowed. */
export function resultStageable(grant: TransferGrant, environment: RemoteEnvironment): boolean {
  return (
    grant.state === 'published' &&
    environment.projectId === grant.projectId &&
    environment.status === 'stopped' &&
    environment.inputDigest === grant.manifestDigest
  );
}
