/** What can be done with the selected chats of a list: pinned, moved, archived and deleted together. */
import { useMemo } from 'react';
import { runsOnServer } from '../../../src/application/chats/chat-list.ts';
import { chatById } from '../../../src/application/chats/stored-chats.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import { chatProjectPath } from '../../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { type BulkAction, useBulkActions } from '../../bulk/use-bulk-actions.tsx';
import type { Selection } from '../../bulk/use-selection.ts';
import { MoveToProjectDialog } from '../../projects/move-to-project-dialog.tsx';
import { ArchiveChatsDialog, chatsText, DeleteChatsDialog } from './bulk-questions.tsx';

type Action = BulkAction<ChatRecord>;

export function useChatBulkActions(selection: Selection) {
  const t = useT();
  const { chats, projects, store } = useApp();
  const all = useStore(state => state.chats);
  const byId = useMemo(() => new Map(all.map(chat => [chat.id, chat])), [all]);
  const picked = selection.ids.flatMap(id => byId.get(id) ?? []);

  /** Those that are as they should be afterwards: what failed has told why already. */
  const changeAll = async (
    items: readonly ChatRecord[],
    change: (chat: ChatRecord) => Promise<void>,
    isDone: (now: ChatRecord | undefined) => boolean,
  ) => {
    await Promise.all(items.map(change));
    return items.filter(({ id }) => isDone(chatById(store.get(), id)));
  };

  const pinned = !(picked.length > 0 && picked.every(chat => chat.pinned));
  const pin: Action = {
    id: 'pin',
    label: t(pinned ? 'common.pin' : 'common.unpin'),
    icon: 'pin',
    run: items =>
      changeAll(
        items,
        chat => chats.pinChat(chat.id, pinned),
        now => now?.pinned === pinned,
      ),
    doneText: count =>
      t(pinned ? 'chats.bulk.pinned' : 'chats.bulk.unpinned', { chats: chatsText(t, count) }),
    undo(items) {
      // What was so before stays so.
      const changed = items.filter(chat => chat.pinned !== pinned);
      for (const { id } of changed) void chats.pinChat(id, !pinned);
    },
  };

  const projectOf = (chat: ChatRecord) => chatProjectPath(chat, store.get().settings.chatProjects);
  const moveTo = (
    items: readonly ChatRecord[],
    key: string | null,
    name: string | null,
  ): Action => {
    const before = new Map(items.map(chat => [chat.id, projectOf(chat)]));
    return {
      ...move,
      async run() {
        for (const { id } of items) projects.moveChatToProject(id, key);
        return items;
      },
      doneText(count) {
        const moved = chatsText(t, count);
        if (key === null) return t('chats.bulk.movedOut', { chats: moved });
        return t('chats.bulk.moved', { project: name || key, chats: moved });
      },
      undo(done) {
        for (const { id } of done) projects.moveChatToProject(id, before.get(id) ?? null);
      },
    };
  };
  const move: Action = {
    id: 'move',
    label: t('chats.move'),
    icon: 'folder',
    can: chat => !runsOnServer(chat),
    ask: items => confirm => {
      const [first = null, ...others] = new Set(items.map(projectOf));
      return (
        <MoveToProjectDialog
          {...(others.length === 0 && { current: first })}
          onPick={(key, name) => confirm.go(moveTo(items, key, name))}
          onClose={confirm.cancel}
        />
      );
    },
    // The project that is picked brings an action of its own.
    run: async () => [],
    doneText: () => '',
  };

  const archive: Action = {
    id: 'archive',
    label: t('bulk.archive'),
    icon: 'box',
    ask: items =>
      items.some(({ status }) => isBusy(status))
        ? confirm => <ArchiveChatsDialog chats={items} confirm={confirm} />
        : null,
    run: items =>
      changeAll(
        items,
        chat => chats.archiveChat(chat.id),
        now => Boolean(now?.archivedAt),
      ),
    doneText: count => t('chats.bulk.archived', { chats: chatsText(t, count) }),
    undo(items) {
      for (const { id } of items) void chats.archiveChat(id, false);
    },
  };

  const remove: Action = {
    id: 'delete',
    label: t('bulk.delete'),
    icon: 'trash',
    danger: true,
    ask: items => confirm => <DeleteChatsDialog chats={items} confirm={confirm} />,
    run: items =>
      changeAll(
        items,
        chat => chats.removeChat(chat.id),
        now => !now || Boolean(now.deletedAt),
      ),
    doneText: count => t('chats.bulk.deleted', { chats: chatsText(t, count) }),
    undo(items) {
      // A server deletes for good.
      for (const chat of items) if (!runsOnServer(chat)) void chats.restoreChat(chat.id);
    },
  };

  return useBulkActions({
    selection,
    picked,
    idOf: chat => chat.id,
    actions: [pin, move, archive, remove],
  });
}
