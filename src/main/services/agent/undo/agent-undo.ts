/**
 * Takes a chat back to before one of the user's requests, the conversation and the files, and brings
 * both forward again. What is replaced was recorded a moment before: at no point is a version of a
 * file lost, also when the application ends there.
 */
import { join } from 'node:path';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { FolderSnapshot } from '../../../../domain/git/folder-snapshots.ts';
import type { FileDiff } from '../../../../domain/git/repository-changes.ts';
import {
  type RevertPreview,
  type TaskChanges,
  unrecordedOf,
} from '../../../../domain/git/task-changes.ts';
import { isInsideAny } from '../../files/paths.ts';
import { type FileMove, recordedFolders, type Snapshots } from '../../snapshots/snapshots.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment, IdleSession } from '../environment/agent-environment.ts';
import { RequestSnapshots } from './request-snapshots.ts';
import { taskChanges, taskDiff } from './task-changes.ts';
import {
  forgetUndo,
  interruptedUndos,
  readUndo,
  type UndoRecord,
  writeUndo,
} from './undo-record.ts';

const ERROR_TEXT_MAX = 200;

export class AgentUndo {
  readonly #context: AgentContext;
  readonly #environment: Pick<AgentEnvironment, 'idleSession'>;
  readonly #snapshots: Snapshots | undefined;
  readonly #requests: RequestSnapshots;

  constructor(context: AgentContext, environment: Pick<AgentEnvironment, 'idleSession'>) {
    this.#context = context;
    this.#environment = environment;
    this.#snapshots = context.options.snapshots;
    this.#requests = new RequestSnapshots(context);
  }

  /** What the task has changed since its first request. */
  taskChanges(chatId: string): Promise<TaskChanges> {
    this.#assertKnown(chatId);
    return taskChanges(this.#snapshots, chatId, this.#requests.baseline(chatId));
  }

  taskDiff(chatId: string, folder: string, file: string): Promise<FileDiff> {
    return taskDiff(this.#snapshots, chatId, this.#requests.baseline(chatId), { folder, file });
  }

  /** For a request that is about to be prepared. */
  prepareSnapshots(): void {
    if (this.#snapshots) void this.#context.quiet('snapshots', this.#snapshots.prepare());
  }

  snapshotBeforeRequest(chat: ChatRecord): Promise<void> {
    return this.#requests.take(chat);
  }

  async revertPreview(chatId: string, messageId: string): Promise<RevertPreview> {
    this.#assertKnown(chatId);
    const snapshot = this.#requests.before(chatId, messageId);
    if (!snapshot || !this.#snapshots) return { recorded: false, files: [], unrecorded: [] };
    const changes = await this.#snapshots.changes(chatId, snapshot);
    // One granted folder may lie in another.
    const files = new Map(changes.map(({ path, kind, unkept }) => [path, { path, kind, unkept }]));
    const unrecorded = snapshot.folders.filter(folder => folder.commit === null);
    return { recorded: true, files: [...files.values()], unrecorded: unrecorded.map(unrecordedOf) };
  }

  /** Gives the paths of the files that stay as they are. */
  async revert(chatId: string, messageId: string): Promise<readonly string[]> {
    const session = await this.#environment.idleSession(chatId);
    const snapshot = this.#requests.before(chatId, messageId);
    const moves = snapshot ? await this.#keepChanges(chatId, snapshot) : [];
    await this.#revertSession(session, messageId);
    const { store } = this.#context.options;
    const earlier = this.#context.chat(chatId)?.revertedFrom ? readUndo(store, chatId) : null;
    // Grants may have changed while this waited.
    const step = this.#allowed(chatId, moves);
    const steps = [...(earlier?.steps ?? []), step];
    const record: UndoRecord = { steps, messageId, underWay: 'undo' };
    try {
      writeUndo(store, chatId, record);
    } catch (error) {
      // Without the record nobody could go on after a sudden end: all stays as it was.
      await this.#context.quiet(`undo of ${chatId}`, this.#unrevertSession(session));
      throw error;
    }
    return this.#finishUndo(chatId, record);
  }

  /** Brings back all that was taken back. Gives the paths of the files that stay as they are. */
  async unrevert(chatId: string): Promise<readonly string[]> {
    await this.#unrevertSession(await this.#environment.idleSession(chatId));
    const { store } = this.#context.options;
    const record = readUndo(store, chatId);
    if (record) writeUndo(store, chatId, { ...record, underWay: 'redo' });
    return this.#finishRedo(chatId, record);
  }

  /** What was taken back is gone for good. */
  dropRedo(chatId: string): void {
    forgetUndo(this.#context.options.store, chatId);
  }

  interrupted(): readonly string[] {
    return interruptedUndos(this.#context.options.store);
  }

  /** Goes on where the application ended. Doing twice what was done already changes nothing. */
  async finishInterrupted(chatId: string): Promise<void> {
    const record = readUndo(this.#context.options.store, chatId);
    if (record?.underWay === 'undo') await this.#finishUndo(chatId, record);
    if (record?.underWay === 'redo') await this.#finishRedo(chatId, record);
  }

  /** For a chat that is purged. */
  async forget(chatId: string): Promise<void> {
    this.#requests.forget(chatId);
    this.dropRedo(chatId);
    await this.#snapshots?.forget(chatId);
  }

  #assertKnown(chatId: string): void {
    if (!this.#context.chat(chatId)) throw new Error('unknown chat');
  }

  async #keepChanges(chatId: string, snapshot: FolderSnapshot): Promise<readonly FileMove[]> {
    const moves: FileMove[] = [];
    for (const recorded of recordedFolders(snapshot)) {
      const result = await this.#snapshots?.keepChanges(chatId, recorded);
      if (!result?.kept) continue;
      const { changes, kept } = result;
      const files = changes.map(({ file }) => file);
      moves.push({ folder: recorded.folder, files, wanted: recorded.commit, kept });
    }
    return moves;
  }

  async #finishUndo(chatId: string, record: UndoRecord): Promise<readonly string[]> {
    const step = record.steps.at(-1) ?? [];
    const left = await this.#withFiles(chatId, record.messageId, () =>
      this.#move(chatId, step, 'revert'),
    );
    const moved = step.map(move => ({
      ...move,
      files: move.files.filter(file => !left.includes(join(move.folder, file))),
    }));
    const steps = [...record.steps.slice(0, -1), moved];
    writeUndo(this.#context.options.store, chatId, { ...record, steps, underWay: null });
    return left;
  }

  async #finishRedo(chatId: string, record: UndoRecord | null): Promise<readonly string[]> {
    const left = await this.#withFiles(chatId, null, async () => {
      const left: string[] = [];
      for (const step of record?.steps.toReversed() ?? []) {
        const back = step.map(move => ({ ...move, wanted: move.kept, kept: move.wanted }));
        left.push(...(await this.#move(chatId, back, 'unrevert')));
      }
      return left;
    });
    this.dropRedo(chatId);
    return left;
  }

  /** The chat follows its files: whoever reads that they are back finds them so. */
  async #withFiles(
    chatId: string,
    revertedFrom: string | null,
    move: () => Promise<readonly string[]>,
  ): Promise<readonly string[]> {
    try {
      return await move();
    } finally {
      // The engine has it so already, whatever became of the files.
      this.#context.patchChat(chatId, { revertedFrom });
    }
  }

  async #move(
    chatId: string,
    moves: readonly FileMove[],
    action: 'revert' | 'unrevert',
  ): Promise<readonly string[]> {
    const allowed = this.#allowed(chatId, moves).filter(({ files }) => files.length > 0);
    if (!this.#snapshots || allowed.length === 0) return [];
    const left = await this.#snapshots.restore(chatId, allowed);
    const count = allowed.reduce((sum, { files }) => sum + files.length, 0);
    if (left.length > 0) {
      const { log } = this.#context.options;
      log(`${action} of ${chatId}: ${left.length} of ${count} file(s) not restored`);
    }
    return left;
  }

  #allowed(chatId: string, moves: readonly FileMove[]): FileMove[] {
    const chat = this.#context.chat(chatId);
    const folders = chat ? this.#requests.writableFolders(chat) : [];
    return moves.filter(({ folder }) => isInsideAny(folder, folders));
  }

  async #revertSession({ env, sid, directory }: IdleSession, messageID: string): Promise<void> {
    const { data, error, response } = await env.runtime.client.session.revert({
      sessionID: sid,
      directory,
      messageID,
    });
    if (isLost(response)) return;
    // The engine says yes to a message that it doesn't know, and does nothing.
    if (!error && data?.revert?.messageID === messageID) return;
    throw new Error(`revert failed: ${textOf(error ?? 'unknown message')}`);
  }

  async #unrevertSession({ env, sid, directory }: IdleSession): Promise<void> {
    const { error, response } = await env.runtime.client.session.unrevert({
      sessionID: sid,
      directory,
    });
    if (error && !isLost(response)) throw new Error(`unrevert failed: ${textOf(error)}`);
  }
}

/**
 * An engine in another sandbox doesn't know the session. The next request then brings it the conversation
 * as the chat shows it.
 */
function isLost(response: Response | undefined): boolean {
  return response?.status === 404;
}

function textOf(error: unknown): string {
  return JSON.stringify(error).slice(0, ERROR_TEXT_MAX);
}
