/** What the user does with the repositories of a task, over several at once. */
import type {
  FileDiff,
  PullResult,
  PushResult,
  RepositoryChanges,
} from '../../../domain/git/repository-changes.ts';
import type { AppStore } from '../../app/app-store.ts';
import { type DraftStore, draftKeyOf } from '../../chats/draft-store.ts';
import type { WorkspacePort } from '../../ports/app-ports.ts';
import { DiffTextBuilder, REVIEWED_FILES_MAX } from './diff-text-builder.ts';
import type { PaneRoot } from './pane-root.ts';

interface WorkspaceGitDeps {
  readonly store: AppStore;
  readonly drafts: DraftStore;
  readonly ports: { readonly workspace: WorkspacePort };
  /** Answers whether the message left. */
  sendTo(chatId: string, text: string): Promise<boolean>;
}

export type ReviewResult =
  | 'sent'
  /** There is no chat yet: the words stand in the draft of the new task. */
  | 'drafted'
  | 'draft-busy'
  | 'empty'
  | 'rejected'
  /** The user has gone elsewhere. */
  | 'cancelled';

export interface Reviewed {
  readonly folder: string;
  readonly count: number;
  readonly diff: string;
}

interface ChangedRepository {
  readonly root: PaneRoot;
  readonly changes: RepositoryChanges;
}

export interface ChosenFiles {
  readonly root: PaneRoot;
  readonly paths: readonly string[];
}

export interface CommitOutcome {
  readonly summaries: readonly string[];
  /** What stopped it; the commits before it stay. */
  readonly failure?: { readonly error: unknown };
}

export type RootOutcome<Result> = { readonly root: PaneRoot } & (
  | { readonly ok: true; readonly result: Result }
  | { readonly ok: false; readonly error: unknown }
);

export class WorkspaceGit {
  readonly #deps: WorkspaceGitDeps;

  constructor(deps: WorkspaceGitDeps) {
    this.#deps = deps;
  }

  /** Asks the agent of the chat to review the changes, as long as the user stays with them. */
  async review(
    repositories: readonly ChangedRepository[],
    chatId: string | null,
    isWanted: () => boolean,
    messageOf: (reviewed: Reviewed) => string,
  ): Promise<ReviewResult> {
    const isCurrent = () => isWanted() && this.#deps.store.get().activeChatId === chatId;
    const messages: string[] = [];
    for (const { root, changes } of repositories) {
      const diff = await this.#diffText(root.path, changes, isCurrent);
      if (!isCurrent()) return 'cancelled';
      const count = changes.changes.length;
      if (diff !== null) messages.push(messageOf({ folder: root.label, count, diff }));
    }
    if (!isCurrent()) return 'cancelled';
    if (messages.length === 0) return 'empty';
    return chatId === null ? this.#draft(messages) : this.#send(chatId, messages, isCurrent);
  }

  /** One commit for each repository, until one fails. */
  async commit(chosen: readonly ChosenFiles[], message: string): Promise<CommitOutcome> {
    const summaries: string[] = [];
    for (const { root, paths } of chosen) {
      if (paths.length === 0) continue;
      try {
        summaries.push(
          (await this.#deps.ports.workspace.commit(root.path, message, paths)).summary,
        );
      } catch (error) {
        return { summaries, failure: { error } };
      }
    }
    return { summaries };
  }

  pushAll(roots: readonly PaneRoot[]): Promise<readonly RootOutcome<PushResult>[]> {
    return inTurn(roots, path => this.#deps.ports.workspace.push(path));
  }

  pullAll(roots: readonly PaneRoot[]): Promise<readonly RootOutcome<PullResult>[]> {
    return inTurn(roots, path => this.#deps.ports.workspace.pull(path));
  }

  /** Null when no file could be compared. */
  async #diffText(
    folder: string,
    { changes }: RepositoryChanges,
    isCurrent: () => boolean,
  ): Promise<string | null> {
    const builder = new DiffTextBuilder();
    let compared = false;
    for (const { path } of changes.slice(0, REVIEWED_FILES_MAX)) {
      if (!isCurrent()) return null;
      const diff = await this.#diffOf(folder, path);
      if (!diff) continue;
      compared = true;
      if (!builder.append(diff)) break;
    }
    return compared ? builder.finish(changes.length).text : null;
  }

  /** A file that can't be compared is left out: the note at the end tells that something is missing. */
  #diffOf(folder: string, path: string): Promise<FileDiff | null> {
    return this.#deps.ports.workspace.diff(folder, path).catch(() => null);
  }

  async #send(
    chatId: string,
    messages: readonly string[],
    isCurrent: () => boolean,
  ): Promise<ReviewResult> {
    for (const message of messages) {
      if (!isCurrent()) return 'cancelled';
      if (!(await this.#deps.sendTo(chatId, message))) return 'rejected';
    }
    return 'sent';
  }

  #draft(messages: readonly string[]): ReviewResult {
    const { drafts } = this.#deps;
    const key = draftKeyOf(null);
    const { text, attachments } = drafts.get(key);
    if (text !== '' || attachments.length > 0) return 'draft-busy';
    drafts.set(key, { text: messages.join('\n\n'), attachments: [] });
    return 'drafted';
  }
}

/** One after another, whatever becomes of those before. */
async function inTurn<Result>(
  roots: readonly PaneRoot[],
  act: (folder: string) => Promise<Result>,
): Promise<readonly RootOutcome<Result>[]> {
  const outcomes: RootOutcome<Result>[] = [];
  for (const root of roots) {
    outcomes.push(
      await act(root.path).then(
        result => ({ root, ok: true, result }) as const,
        (error: unknown) => ({ root, ok: false, error }) as const,
      ),
    );
  }
  return outcomes;
}
