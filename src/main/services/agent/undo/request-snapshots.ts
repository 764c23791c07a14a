/** How the folders of a chat were before each of its requests. */
import { z } from 'zod';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { FolderSnapshot } from '../../../../domain/git/folder-snapshots.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { canonicalPath, isInsideAny } from '../../files/paths.ts';
import { snapshotFolder } from '../../snapshots/snapshot-replies.ts';
import type { Snapshots } from '../../snapshots/snapshots.ts';
import type { AgentContext } from '../agent-context.ts';

const PREFIX = 'snapshots:';
/** The first one tells what the whole task has changed. */
const KEPT = 50;

const keptSnapshots = z.array(z.object({ at: z.number(), folders: z.array(snapshotFolder) }));

export class RequestSnapshots {
  readonly #context: AgentContext;
  readonly #snapshots: Snapshots | undefined;

  constructor(context: AgentContext) {
    this.#context = context;
    this.#snapshots = context.options.snapshots;
  }

  /** Never fails: the request goes on, and its files can't be put back. */
  async take(chat: ChatRecord): Promise<void> {
    if (!this.#snapshots) return;
    const { store, log } = this.#context.options;
    const folders = this.writableFolders(chat);
    try {
      const [first, ...others] = [
        ...this.#kept(chat.id),
        await this.#snapshots.take(chat.id, folders).catch(error => {
          log(`snapshot of ${chat.id}: ${messageOf(error)}`);
          // An earlier snapshot must not pass for this one: it would take back earlier requests.
          return unrecorded(folders);
        }),
      ];
      store.setSetting(PREFIX + chat.id, [first, ...others.slice(1 - KEPT)]);
    } catch (error) {
      log(`snapshot of ${chat.id}: ${messageOf(error)}`);
    }
  }

  /** As the folders were just before the request; null when nobody knows any more. */
  before(chatId: string, messageId: string): FolderSnapshot | null {
    const requests = this.#context.options.store
      .listMessages(chatId)
      .filter(({ role }) => role === 'user');
    const request = requests.find(({ id }) => id === messageId);
    if (!request) throw new Error('unknown message');
    const kept = this.#kept(chatId);
    const snapshot = kept.findLast(({ at }) => at <= request.createdAt);
    if (!snapshot) return null;
    // Those that followed the first one may be gone: it must not pass for them.
    const isFirst = request === requests.find(({ createdAt }) => createdAt >= snapshot.at);
    if (snapshot === kept[0] && kept.length === KEPT && !isFirst) return null;
    return this.#accessible(chatId, snapshot, 'write');
  }

  /** As each folder was when the task first could work in it. */
  baseline(chatId: string): FolderSnapshot | null {
    const kept = this.#kept(chatId);
    if (kept.length === 0) return null;
    const folders = new Map<string, FolderSnapshot['folders'][number]>();
    for (const entry of kept.flatMap(({ folders }) => folders)) {
      if (!folders.has(entry.folder)) folders.set(entry.folder, entry);
    }
    return this.#accessible(chatId, { at: 0, folders: [...folders.values()] }, 'read');
  }

  /** Real paths, each once. */
  writableFolders(chat: ChatRecord): readonly string[] {
    return this.#folders(chat, 'write');
  }

  forget(chatId: string): void {
    this.#context.options.store.deleteSetting(PREFIX + chatId);
  }

  /** A snapshot tells what was in a folder, never that the chat may use it now. */
  #accessible(chatId: string, snapshot: FolderSnapshot, right: 'read' | 'write'): FolderSnapshot {
    const chat = this.#context.chat(chatId);
    const allowed = chat ? this.#folders(chat, right) : [];
    const folders = snapshot.folders.filter(({ folder }) => isInsideAny(folder, allowed));
    return { ...snapshot, folders };
  }

  #folders({ id, settings }: ChatRecord, right: 'read' | 'write'): readonly string[] {
    // Without isolation nothing keeps the agent from writing where it may read.
    const isOpen = right === 'read' || settings.isolation === 'none';
    const granted = settings.folders.filter(({ mode }) => isOpen || mode === 'rw');
    const paths = [this.#context.workFolder(id), ...granted.map(({ path }) => path)];
    return [...new Set(paths.map(canonicalPath))];
  }

  #kept(chatId: string): readonly FolderSnapshot[] {
    const { store, log } = this.#context.options;
    const kept = keptSnapshots.safeParse(store.getSetting(PREFIX + chatId, []));
    if (!kept.success) log(`snapshots of ${chatId}: ${kept.error.message}`);
    return kept.data ?? [];
  }
}

function unrecorded(folders: readonly string[]): FolderSnapshot {
  const reason = 'unreadable';
  return { at: Date.now(), folders: folders.map(folder => ({ folder, commit: null, reason })) };
}
