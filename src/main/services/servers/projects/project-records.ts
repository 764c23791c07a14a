/** What a server that is connected directly tells of its projects. */
import { z } from 'zod';
import type { BranchList, FileChange } from '../../../../domain/git/repository-changes.ts';
import { remoteRelativePath } from '../../../../domain/servers/remote-workspace-path.ts';
import {
  TRANSFER_SNAPSHOT_BYTES_MAX,
  transferDigestSchema,
  transferIdSchema,
} from '../../../../domain/servers/transfer-manifest.ts';

/** The most that an upload or an export has in all. */
const PROJECT_TRANSFER_BYTES_MAX = TRANSFER_SNAPSHOT_BYTES_MAX;
/** The most of a file that goes with one request. */
export const PROJECT_TRANSFER_CHUNK_BYTES_MAX = 1024 ** 2;
export const PROJECT_EXPORT_CHUNK_BASE64_CHARS_MAX = 2 * 1024 ** 2;
/** Files or projects on one page. */
export const PAGE = 64;
export const LOCATIONS_MAX = 10_000;

const GIT_PATH_MAX = 2048;
const DIFF_TEXT_BYTES_MAX = 64 * 1024;

export const byteCountSchema = z.int().min(0).max(PROJECT_TRANSFER_BYTES_MAX);
/** Names a session of the engine, one of its messages, or who holds a lease. */
export const sessionIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,128}$/);
export const serverDirectorySchema = z
  .string()
  .max(4096)
  .refine(path => path.startsWith('/') && !path.includes('\0') && !path.split('/').includes('..'));

export const projectLocationSchema = z.strictObject({
  id: transferIdSchema,
  projectId: transferIdSchema,
  directory: serverDirectorySchema,
  name: z.string().min(1).max(200),
  /** The project itself, or a further folder that was copied into it. */
  kind: z.enum(['workspace', 'input']),
  inputId: transferIdSchema.exactOptional(),
  manifestDigest: transferDigestSchema,
});
export type ProjectLocation = z.infer<typeof projectLocationSchema>;

const leaseRequestSchema = z.strictObject({
  directory: serverDirectorySchema,
  ownerId: sessionIdSchema,
  sessionId: sessionIdSchema,
  /** Which the turn answers. */
  messageId: sessionIdSchema,
});
/** The right of one turn to work in a project directory while no other does. */
export const projectLeaseSchema = leaseRequestSchema.extend({ generation: z.int().min(1) });
export const projectLeaseRequestSchema = leaseRequestSchema;
export type ProjectLeaseRequest = z.infer<typeof projectLeaseRequestSchema>;
export type ProjectLease = z.infer<typeof projectLeaseSchema>;

export const projectLeaseStatusSchema = z.strictObject({
  generation: z.int().min(0),
  owner: projectLeaseSchema.nullable(),
  /** Whether somebody could take a new one now. */
  available: z.boolean(),
});
export type ProjectLeaseStatus = z.infer<typeof projectLeaseStatusSchema>;

/** In a working copy: what git and the copied inputs keep there is nobody's change. */
export const gitPathSchema = z.string().min(1).max(GIT_PATH_MAX).refine(isGitPath);

const gitChangeStatusSchema = z.enum(['added', 'modified', 'deleted', 'untracked']);
const gitChangeSchema: z.ZodType<FileChange> = z.strictObject({
  path: gitPathSchema,
  status: gitChangeStatusSchema,
  additions: z.int().min(0),
  deletions: z.int().min(0),
  binary: z.boolean(),
});

export const projectGitStatusSchema = z.strictObject({
  branch: z.string().max(1024).nullable(),
  changes: z.array(gitChangeSchema).max(1000),
  truncated: z.boolean(),
});
export type ProjectGitStatus = z.infer<typeof projectGitStatusSchema>;

export const projectBranchesSchema = z.strictObject({
  current: z.string().max(1024).nullable(),
  head: z
    .string()
    .regex(/^[0-9a-f]{4,64}$/)
    .nullable(),
  branches: z.array(z.string().max(255)).max(1000),
});
export type ProjectBranches = Omit<BranchList, 'root'>;

const diffTextSchema = z
  .string()
  .refine(text => Buffer.byteLength(text) <= DIFF_TEXT_BYTES_MAX)
  .nullable();
export const projectGitDiffSchema = z.strictObject({
  path: gitPathSchema,
  status: gitChangeStatusSchema,
  before: diffTextSchema,
  after: diffTextSchema,
  binary: z.boolean(),
});
export type ProjectGitDiff = z.infer<typeof projectGitDiffSchema>;

function isGitPath(path: string): boolean {
  const parts = remoteRelativePath(path).split('/');
  return !parts.some(part => part.toLowerCase() === '.git' || part === '.tarn-inputs');
}
