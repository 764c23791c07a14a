/** How the answers of the git operations look when they come from their thread. */
import { z } from 'zod';
import type {
  BranchList,
  CommitResult,
  FileDiff,
  RepositoryChanges,
} from '../../../domain/git/repository-changes.ts';

const status = z.enum(['added', 'modified', 'deleted', 'untracked']);
const lineNumber = z.number().nullable();

export const repositoryChanges: z.ZodType<RepositoryChanges> = z.object({
  root: z.string(),
  branch: z.string().nullable(),
  ahead: z.number().nullable().optional(),
  truncated: z.boolean(),
  changes: z.array(
    z.object({
      path: z.string(),
      status,
      additions: z.number(),
      deletions: z.number(),
      binary: z.boolean(),
    }),
  ),
});

export const fileDifference: z.ZodType<FileDiff> = z.object({
  path: z.string(),
  status,
  binary: z.boolean(),
  truncated: z.boolean(),
  hunks: z.array(
    z.object({
      header: z.string(),
      lines: z.array(
        z.object({
          kind: z.enum(['add', 'del', 'ctx']),
          text: z.string(),
          oldNo: lineNumber,
          newNo: lineNumber,
        }),
      ),
    }),
  ),
});

export const commitResult: z.ZodType<CommitResult> = z.object({
  oid: z.string(),
  summary: z.string(),
});

export const branchList: z.ZodType<BranchList> = z.object({
  root: z.string(),
  current: z.string().nullable(),
  head: z.string().nullable().optional(),
  branches: z.array(z.string()),
});
