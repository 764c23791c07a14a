/** What a controlling computer may read. Whether it still may is asked again before it gets it. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type { HostInfo, PeerReceiptStatus } from '../../../../domain/computers/peer-views.ts';
import { lastSegment } from '../../../../domain/files/file-names.ts';
import type { FileDiff } from '../../../../domain/git/repository-changes.ts';
import type { RevertPreview, TaskChanges } from '../../../../domain/git/task-changes.ts';
import type { HostContext, HostMethods } from './host-methods.ts';
import { listPeerChats } from './peer-chat-list.ts';
import { peerDecisions } from './peer-decisions.ts';

const FEED_BUDGET = 900 * 1024;
const HUNKS_BUDGET = FEED_BUDGET / 2;
const FILE_TEXT_BUDGET = 400_000;
const SHORTENED_CHANGES = 200;
const UNDONE_FILES_MAX = 500;
const UNDONE_FOLDERS_MAX = 50;

export type ReadingMethod =
  | 'host.info'
  | 'chats.list'
  | 'chat.messages'
  | 'decisions.list'
  | 'subscribe'
  | 'receipt.status'
  | 'session.read'
  | 'folders.list'
  | 'files.read'
  | 'task.changes'
  | 'task.diff'
  | 'files.find'
  | 'chat.revert.preview'
  | 'fs.browse';

export function readingMethods(context: HostContext): HostMethods<ReadingMethod> {
  const { host, rights, receipts, info } = context;
  return {
    'host.info': ({ channel: { peer } }): HostInfo => ({
      ...info(),
      level: rights.level(peer) ?? null,
      desktop_actions: rights.approvesOutside(peer),
      strict_limits: true,
      atomic_chat_start: true,
      structured_errors: true,
      ...(rights.isRestricted(peer) && { approval_code: true }),
    }),
    'chats.list'(session, { include_servers = false, title_labels = false }) {
      session.listing = { servers: include_servers, titleLabels: title_labels };
      return { chats: listPeerChats(host, session.listing) };
    },
    async 'chat.messages'(_, { chat_id }) {
      rights.assertLocalChat(chat_id);
      return boundedFeed(await host.messages(chat_id));
    },
    'decisions.list': () => ({ open: peerDecisions(host, rights) }),
    subscribe(session, { chat_id }) {
      if (chat_id !== null) rights.assertLocalChat(chat_id);
      session.feed.follow(chat_id);
    },
    'receipt.status'({ channel }, { request_id }): PeerReceiptStatus {
      const receipt = receipts.current(request_id);
      if (!receipt || (receipt.peer ?? channel.peer) !== channel.peer) {
        return { state: 'not-found' };
      }
      const { state, error, chatId } = receipt;
      return {
        state,
        ...(error !== undefined && { error }),
        ...(chatId !== undefined && { chat_id: chatId }),
      };
    },
    'session.read'(_, { chat_id, refresh_catalog = false }) {
      rights.assertLocalChat(chat_id);
      return host.sessionInfo(chat_id, refresh_catalog);
    },
    'folders.list'(_, { chat_id, path }) {
      rights.assertLocalChat(chat_id);
      return host.browse(path, false);
    },
    'fs.browse': (_, { path, files }) => host.browse(path, files),
    async 'files.read'(_, { chat_id, path }) {
      rights.assertLocalChat(chat_id);
      const content = await host.readFile(chat_id, path);
      if (content.kind === 'binary' || content.text.length <= FILE_TEXT_BUDGET) return content;
      return { ...content, text: content.text.slice(0, FILE_TEXT_BUDGET), truncated: true };
    },
    async 'task.changes'(_, { chat_id }) {
      rights.assertLocalChat(chat_id);
      return boundedChanges(await host.taskChanges(chat_id));
    },
    async 'task.diff'(_, { chat_id, folder, file }) {
      rights.assertLocalChat(chat_id);
      return boundedDiff(await host.taskDiff(chat_id, folder, file));
    },
    'files.find'(_, { chat_id, root, query }) {
      rights.assertLocalChat(chat_id);
      return host.findFiles(chat_id, root, query);
    },
    async 'chat.revert.preview'(_, { chat_id, message_id }) {
      rights.assertLocalChat(chat_id);
      return withBareNames(await host.revertPreview(chat_id, message_id));
    },
  };
}

/** The newest messages that fit. */
function boundedFeed(all: readonly MessageRecord[]) {
  const fitting = leading(all.toReversed(), FEED_BUDGET);
  return { messages: fitting.toReversed(), truncated: fitting.length < all.length };
}

function boundedChanges(changes: TaskChanges): TaskChanges {
  if (jsonBytes(changes) <= FEED_BUDGET) return changes;
  return {
    ...changes,
    folders: changes.folders.map(folder => ({
      ...folder,
      changes: folder.changes.slice(0, SHORTENED_CHANGES),
      truncated: true,
    })),
  };
}

function boundedDiff(diff: FileDiff): FileDiff {
  if (jsonBytes(diff) <= FEED_BUDGET) return diff;
  return { ...diff, hunks: leading(diff.hunks, HUNKS_BUDGET), truncated: true };
}

/** Whoever may undo here still learns no more of the folders than they need. */
function withBareNames({ recorded, files, unrecorded }: RevertPreview) {
  return {
    recorded,
    files: files
      .slice(0, UNDONE_FILES_MAX)
      .map(({ path, kind }) => ({ path: lastSegment(path), kind })),
    unrecorded: unrecorded
      .slice(0, UNDONE_FOLDERS_MAX)
      .map(({ folder, reason }) => ({ folder: lastSegment(folder) || folder, reason })),
  };
}

/** The first items whose texts together take no more than the budget. */
function leading<Item>(items: readonly Item[], budget: number): readonly Item[] {
  let left = budget;
  const end = items.findIndex(item => {
    left -= jsonBytes(item);
    return left < 0;
  });
  return end < 0 ? items : items.slice(0, end);
}

function jsonBytes(value: unknown): number {
  return Buffer.byteLength(JSON.stringify(value));
}
