/** The changes that a server makes in a project when it is asked to, and how it confirms each. */
import { z } from 'zod';
import { branchNameProblem } from '../../../../domain/files/workspace-names.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { transferPathSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { sessionIdSchema } from './project-records.ts';

const WRITE_BYTES_MAX = 1_000_000;

const modelPartSchema = z.string().min(1).max(200);
const branchSchema = z.string().refine(name => branchNameProblem(name) === null);
const fileSchema = transferPathSchema.refine(path => !path.split('/').includes('.git'));
const entrySchema = transferPathSchema.refine(
  path => !path.toLowerCase().split('/').includes('.git'),
);
const textSchema = z
  .string()
  .refine(text => !text.includes('\0') && Buffer.byteLength(text) <= WRITE_BYTES_MAX);

/** Their fields in this order make the fingerprint. */
export const projectMutationSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('revert'),
    sessionId: sessionIdSchema,
    messageId: sessionIdSchema,
  }),
  z.strictObject({ kind: z.literal('unrevert'), sessionId: sessionIdSchema }),
  z.strictObject({
    kind: z.literal('compact'),
    sessionId: sessionIdSchema,
    providerId: modelPartSchema,
    modelId: modelPartSchema,
  }),
  z.strictObject({
    kind: z.literal('commit'),
    paths: z.array(transferPathSchema).min(1).max(1000).readonly(),
    message: z.string().min(1).max(4000),
  }),
  z.strictObject({ kind: z.literal('push') }),
  z.strictObject({ kind: z.literal('checkout'), branch: branchSchema }),
  z.strictObject({
    kind: z.literal('branch'),
    branch: branchSchema,
    base: branchSchema.nullable(),
  }),
  z.strictObject({ kind: z.literal('write'), path: fileSchema, text: textSchema }),
  z.strictObject({ kind: z.literal('move'), from: entrySchema, to: entrySchema }),
  z.strictObject({ kind: z.literal('remove'), path: entrySchema }),
]);
export type ProjectMutation = z.infer<typeof projectMutationSchema>;

const refSchema = z.string().min(1).max(255);
const CONFIRMED = {
  completed: z.strictObject({ completed: z.literal(true) }),
  commit: z.strictObject({ oid: z.string().regex(/^[0-9a-f]{40,64}$/) }),
  push: z.strictObject({ branch: refSchema, remote: refSchema, upToDate: z.boolean() }),
  branch: z.strictObject({ branch: z.string() }),
  write: z.strictObject({
    written: z
      .int()
      .min(0)
      .max(1024 ** 2),
  }),
  move: z.strictObject({ moved: z.string() }),
  remove: z.strictObject({ removed: z.string() }),
};

export interface MutationResults {
  readonly revert: { readonly completed: true };
  readonly unrevert: { readonly completed: true };
  readonly compact: { readonly completed: true };
  readonly commit: { readonly oid: string };
  readonly push: { readonly branch: string; readonly remote: string; readonly upToDate: boolean };
  readonly checkout: { readonly switched: string };
  readonly branch: { readonly switched: string };
  readonly write: { readonly written: number };
  readonly move: { readonly moved: string };
  readonly remove: { readonly removed: string };
}
export type MutationResult = MutationResults[ProjectMutation['kind']];

/** What the caller gets for the server's answer, which has to confirm the very change. */
export function mutationResult(mutation: ProjectMutation, answer: unknown): MutationResult {
  switch (mutation.kind) {
    case 'revert':
    case 'unrevert':
    case 'compact':
      return CONFIRMED.completed.parse(answer);
    case 'commit':
      return CONFIRMED.commit.parse(answer);
    case 'push':
      return CONFIRMED.push.parse(answer);
    case 'checkout':
    case 'branch': {
      const { branch } = CONFIRMED.branch.parse(answer);
      if (branch === mutation.branch) return { switched: branch };
      throw new VerdalError('project-git-checkout-unconfirmed');
    }
    case 'write': {
      const result = CONFIRMED.write.parse(answer);
      if (result.written === Buffer.byteLength(mutation.text)) return result;
      throw new VerdalError('project-file-write-unconfirmed');
    }
    case 'move': {
      const result = CONFIRMED.move.parse(answer);
      if (result.moved === mutation.to) return result;
      throw new VerdalError('project-move-unconfirmed');
    }
    case 'remove': {
      const result = CONFIRMED.remove.parse(answer);
      if (result.removed === mutation.path) return result;
      throw new VerdalError('project-remove-unconfirmed');
    }
  }
}

/** By these the server says that it has changed nothing. */
const REFUSALS: ReadonlySet<string> = new Set(
  [
    ...['busy', 'invalid-payload', 'invalid-id', 'directory-unavailable', 'invalid-mutation'],
    ...['invalid-session', 'invalid-message', 'invalid-model', 'invalid-commit', 'invalid-path'],
    ...['excluded-path', 'mutation-session-mismatch', 'mutation-message-unavailable'],
    ...['mutation-limit', 'git-commit-failed', 'push-failed', 'push-no-remote'],
    ...['push-detached-head', 'push-unsupported-repository', 'invalid-branch'],
    ...['git-branch-not-found', 'git-branch-exists', 'git-checkout-conflict'],
    ...['git-checkout-failed', 'git-external-store-refused', 'git-repository-unavailable'],
    ...['git-config-invalid', 'move-failed', 'remove-failed', 'entry-missing', 'entry-exists'],
    ...['move-into-itself', 'mount-refused'],
  ].map(reason => `project-${reason}`),
);

export function isMutationRefusal(code: string | undefined): boolean {
  return code !== undefined && REFUSALS.has(code);
}

/** How a server that is too old for a kind of change is told to the user. */
export const UPDATE_REQUIRED: Partial<Record<ProjectMutation['kind'], string>> = {
  push: 'remote-push-server-update-required',
  write: 'remote-write-server-update-required',
  move: 'remote-entries-server-update-required',
  remove: 'remote-entries-server-update-required',
};
