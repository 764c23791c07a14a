/**
 * What the worker threads do: each operation is a line, with its lane, the schema of its result and
 * the import of its function, whose arguments are the caller's. Arguments and results are copied
 * between threads: records, lists, texts, numbers and bytes, no functions and no classes.
 */
import { z } from 'zod';
import {
  branchList,
  commitResult,
  fileDifference,
  repositoryChanges,
} from '../git/result-schemas.ts';
import { snapshotReplies } from '../snapshots/snapshot-replies.ts';
import { replacedText, replaceResult, textScanHits } from '../text-search/text-replies.ts';
import { type OperationTable, operation } from './operation.ts';

const changes = () => import('../git/repository-changes.ts');
const branches = () => import('../git/branches.ts');
const snapshots = () => import('../snapshots/snapshot-store.ts');
const texts = () => import('../text-search/text-matches.ts');

export const gitRpc = {
  changes: operation(
    'git',
    repositoryChanges.nullable(),
    async () => (await changes()).repoChanges,
  ),
  diff: operation('git', fileDifference, async () => (await changes()).fileDiff),
  commit: operation('git', commitResult, async () => {
    return (await import('../git/commit-files.ts')).commitFiles;
  }),
  branches: operation('git', branchList, async () => (await branches()).repoBranches),
  checkout: operation('git', branchList, async () => (await branches()).checkoutBranch),
  createBranch: operation('git', branchList, async () => (await branches()).createBranch),
  replaceText: operation(
    'replace',
    replaceResult,
    async () => (await import('../text-search/replace-in-files.ts')).replaceInFiles,
  ),
  scanText: operation('remoteText', textScanHits, async () => (await texts()).scanText),
  replaceRemoteContent: operation(
    'remoteText',
    replacedText,
    async () => (await texts()).replaceRemoteContent,
  ),
  /** Only loads the code. */
  snapshotPrepare: operation('snapshots', z.null(), async () => {
    await snapshots();
    return () => null;
  }),
  snapshotTake: operation(
    'snapshots',
    snapshotReplies.taken,
    async () => (await snapshots()).snapshotTake,
  ),
  snapshotChanges: operation(
    'snapshots',
    snapshotReplies.changes,
    async () => (await snapshots()).snapshotChanges,
  ),
  snapshotKeepChanges: operation(
    'snapshots',
    snapshotReplies.keptChanges,
    async () => (await snapshots()).snapshotKeepChanges,
  ),
  snapshotBefore: operation(
    'snapshots',
    snapshotReplies.before,
    async () => (await snapshots()).snapshotBefore,
  ),
  snapshotRestore: operation(
    'snapshots',
    snapshotReplies.left,
    async () => (await snapshots()).snapshotRestore,
  ),
} satisfies OperationTable;
