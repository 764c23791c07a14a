/** What the user sees and does with git in the workspace of a chat that runs on a server. */
import type {
  BranchList,
  CommitResult,
  FileDiff,
  PushResult,
  RepositoryChanges,
} from '../../../../domain/git/repository-changes.ts';
import type { TaskChanges } from '../../../../domain/git/task-changes.ts';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  parseRemoteWorkspacePath,
  remoteRelativePath,
  remoteWorkspacePath,
} from '../../../../domain/servers/remote-workspace-path.ts';
import { diffOf, diffOfPatches } from '../../git/line-diff.ts';
import { answered, replyTo } from '../../server-chats/engine-answers.ts';
import type { ProjectFilesService } from '../projects/project-files-service.ts';
import { currentProjectSchema, fileStatusSchema } from './engine-answers.ts';
import { type MergedFileChange, mergeTaskChanges } from './merge-task-changes.ts';
import type { RemoteWorkspaceService, WorkspacePlace } from './remote-workspace-service.ts';

const COMMIT_PATHS_MAX = 1000;
const COMMIT_MESSAGE_MAX = 4000;
const COMMIT_BYTES_MAX = 64 * 1024;
const HISTORY_MAX = 1000;

/** How a server answers that is too old to know of branches. */
const WITHOUT_BRANCHES: readonly (string | undefined)[] = [
  'unknown-control-operation',
  'operation-unavailable',
  'project-operation-unavailable',
  'remote-server-features-unavailable',
];

export class RemoteRepository {
  readonly #workspace: RemoteWorkspaceService;
  readonly #files: Pick<ProjectFilesService, 'gitStatus' | 'gitBranches' | 'gitDiff'>;

  constructor(
    workspace: RemoteWorkspaceService,
    files: Pick<ProjectFilesService, 'gitStatus' | 'gitBranches' | 'gitDiff'>,
  ) {
    this.#workspace = workspace;
    this.#files = files;
  }

  /** Null where there is no repository. */
  async changes(folder: string): Promise<RepositoryChanges | null> {
    const place = await this.#workspace.place(folder);
    const found = await (place.isDirect ? this.#projectChanges(place) : engineChanges(place));
    if (!found || place.relative === '') return found;
    const start = `${place.relative}/`;
    return { ...found, changes: found.changes.filter(({ path }) => path.startsWith(start)) };
  }

  async diff(folder: string, file: string): Promise<FileDiff> {
    const path = remoteRelativePath(file);
    const place = await this.#workspace.place(folder);
    const { binding, isDirect, current } = place;
    if (isDirect) {
      const { connectionId, directory } = binding;
      const found = await current(this.#files.gitDiff(connectionId, directory, path));
      const after = found.binary ? Buffer.of(0) : bytesOf(found.after);
      return diffOf(path, found.status, bytesOf(found.before), after);
    }
    const change = (await sessionChanges(place)).find(changed => changed.file === path);
    if (!change) throw new VerdalError('remote-file-not-in-session-diff');
    const status = change.status ?? (await this.#statusOf(place, path));
    const { before, after, patches } = change;
    return before === undefined || after === undefined
      ? diffOfPatches(path, status, patches)
      : diffOf(path, status, bytesOf(before), bytesOf(after));
  }

  async commit(root: string, paths: readonly string[], message: string): Promise<CommitResult> {
    const isMeant =
      isRoot(root) &&
      paths.length > 0 &&
      paths.length <= COMMIT_PATHS_MAX &&
      message.trim() !== '' &&
      message.length <= COMMIT_MESSAGE_MAX &&
      !message.includes('\0');
    if (!isMeant) throw new VerdalError('invalid-remote-commit');
    const unique = [...new Set(paths.map(remoteRelativePath))];
    if (unique.some(path => path === '' || path.split('/').includes('.git'))) {
      throw new VerdalError('invalid-remote-commit-path');
    }
    if (Buffer.byteLength(JSON.stringify({ paths: unique, message })) > COMMIT_BYTES_MAX) {
      throw new VerdalError('remote-commit-payload-limit');
    }
    const { oid } = await this.#workspace.mutate<'commit'>(root, {
      kind: 'commit',
      paths: unique,
      message,
    });
    return { oid, summary: message.trim().split(/\r?\n/, 1)[0] ?? '' };
  }

  async push(root: string): Promise<PushResult> {
    assertRoot(root);
    return this.#workspace.mutate<'push'>(root, { kind: 'push' });
  }

  /** Null where there are none to be shown. */
  async branches(root: string): Promise<BranchList | null> {
    if (!isRoot(root)) return null;
    const { binding, current } = await this.#workspace.place(root);
    const { connectionId, directory, environmentId } = binding;
    if (environmentId !== null) return null;
    try {
      const found = await current(this.#files.gitBranches(connectionId, directory));
      return found && { root, ...found };
    } catch (error) {
      if (WITHOUT_BRANCHES.includes(portErrorCode(error))) return null;
      throw error;
    }
  }

  async checkout(root: string, branch: string): Promise<BranchList> {
    assertRoot(root);
    await this.#workspace.mutate<'checkout'>(root, { kind: 'checkout', branch });
    return this.#branchesAfterSwitch(root);
  }

  async createBranch(root: string, branch: string, base: string | null): Promise<BranchList> {
    assertRoot(root);
    await this.#workspace.mutate<'branch'>(root, { kind: 'branch', branch, base });
    return this.#branchesAfterSwitch(root);
  }

  /** What the agent of the chat has done to its workspace. */
  async taskChanges(chatId: string): Promise<TaskChanges> {
    const root = this.#workspace.root(chatId);
    const place = await this.#workspace.place(root);
    const changed = await sessionChanges(place);
    const { binding, client, current } = place;
    const project = client.v2.project.current({ directory: binding.directory });
    const [told, now] = await Promise.all([
      current(answered(project, 'remote-project-snapshot-status-unavailable')),
      this.changes(root),
    ]);
    const recorded = currentProjectSchema.parse(told).vcs === 'git';
    const statusNow = new Map(now?.changes.map(({ path, status }) => [path, status]));
    const changes = changed.map(({ file, status, additions, deletions }) => ({
      path: remoteRelativePath(file),
      status: status ?? statusNow.get(file) ?? 'modified',
      additions,
      deletions,
      binary: false,
    }));
    return {
      recorded,
      unrecorded: recorded ? [] : [{ folder: root, reason: 'unreadable' }],
      folders: [{ root, branch: null, truncated: false, changes }],
    };
  }

  async #projectChanges({ chatId, binding, current }: WorkspacePlace) {
    const { connectionId, directory } = binding;
    const found = await current(this.#files.gitStatus(connectionId, directory));
    return found && { root: remoteWorkspacePath(chatId), ...found };
  }

  async #statusOf({ chatId }: WorkspacePlace, file: string) {
    const now = await this.changes(remoteWorkspacePath(chatId));
    return now?.changes.find(({ path }) => path === file)?.status ?? 'modified';
  }

  async #branchesAfterSwitch(root: string): Promise<BranchList> {
    const branches = await this.branches(root);
    if (branches) return branches;
    throw new VerdalError('remote-git-checkout-unconfirmed');
  }
}

async function engineChanges({ chatId, binding, client, current }: WorkspacePlace) {
  const call = client.v2.vcs.status({ directory: binding.directory });
  const files = fileStatusSchema.parse(await current(answered(call, 'remote-git-status-failed')));
  const changes = files.map(({ file, ...change }) => ({
    path: remoteRelativePath(file),
    ...change,
    binary: false,
  }));
  return { root: remoteWorkspacePath(chatId), branch: null, truncated: false, changes };
}

/** The whole session is asked only where its messages tell of no change. */
async function sessionChanges({
  binding,
  client,
  revertedFrom,
  current,
}: WorkspacePlace): Promise<readonly MergedFileChange[]> {
  const { sessionId: sessionID, directory } = binding;
  const { session } = client.v2;
  const history = await current(
    replyTo(session.messages({ sessionID, directory, limit: HISTORY_MAX })),
  );
  // The engine keeps what was taken back until the next message.
  const end = history.data?.findIndex(({ info }) => info.id === revertedFrom) ?? -1;
  const ofTurns = mergeTaskChanges(end < 0 ? history.data : history.data?.slice(0, end));
  if (ofTurns.length > 0) return ofTurns;
  const whole = await current(replyTo(session.diff({ sessionID, directory })));
  const isUnanswered = whole.response === undefined;
  if (isUnanswered || (whole.error !== undefined && history.error !== undefined)) {
    throw new VerdalError('remote-diff-failed');
  }
  return mergeTaskChanges(undefined, whole.data);
}

function isRoot(path: string): boolean {
  return parseRemoteWorkspacePath(path).relative === '';
}

function assertRoot(path: string): void {
  if (!isRoot(path)) throw new VerdalError('remote-project-root-required');
}

function bytesOf(text: string | null): Uint8Array | null {
  return text === null ? null : Buffer.from(text);
}
