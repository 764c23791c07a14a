/** What can be done with a chat in a list. The host places `element` once, beside its rows. */
import { useState } from 'react';
import { runsOnServer } from '../../src/application/chats/chat-list.ts';
import { chatDocument } from '../../src/application/chats/export/chat-markdown.ts';
import { shortcutLabel } from '../../src/application/texts/shortcut-labels.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { type RowAction, useRowMenu } from '../kit/overlays/use-row-menu.tsx';
import { RenameDialog } from '../kit/rename-dialog.tsx';
import { MoveChatDialog } from '../projects/move-chat-dialog.tsx';
import { useCloudQuoteDialog } from './use-cloud-quote-dialog.tsx';

interface ChatMenuOptions {
  /** The list edits titles where they stand; otherwise a dialog asks for the new one. */
  readonly onRename?: (chat: ChatRecord) => void;
  /** The chat may be about to leave its list. */
  readonly onLeave?: () => void;
}

export function useChatMenu({ onRename, onLeave }: ChatMenuOptions = {}) {
  const t = useT();
  const { chats, fileActions, capabilities } = useApp();
  const copying = useCloudQuoteDialog();
  const [renamed, askTitle] = useState<ChatRecord | null>(null);
  const [moved, askProject] = useState<ChatRecord | null>(null);
  const [deleted, askDelete] = useState<ChatRecord | null>(null);

  const menu = useRowMenu<ChatRecord>(t('common.more'), chat => {
    const { id, pinned } = chat;
    const actions: readonly RowAction[] = [
      {
        id: 'rename',
        label: t('common.rename'),
        icon: 'pencil',
        hint: 'F2',
        run: () => (onRename ?? askTitle)(chat),
      },
      {
        id: 'pin',
        label: t(pinned ? 'common.unpin' : 'common.pin'),
        icon: 'pin',
        run: () => chats.pinChat(id, !pinned),
      },
      {
        id: 'fork',
        label: t('chats.fork'),
        icon: 'gitBranch',
        run: () => copying.run(id, 'fork'),
      },
      {
        id: 'duplicate',
        label: t('common.duplicate'),
        icon: 'copy',
        run: () => copying.run(id, 'duplicate'),
      },
      { id: 'move', label: t('chats.move'), icon: 'folder', run: () => askProject(chat) },
      {
        id: 'export',
        label: t('chats.export'),
        icon: 'download',
        // It may get its title while its history is read.
        run: () =>
          fileActions.exportChat(id, (now, messages) =>
            chatDocument(t, chatTitleText(t, now), messages),
          ),
      },
      {
        id: 'archive',
        label: t('chats.archive'),
        icon: 'box',
        separatorBefore: true,
        run() {
          onLeave?.();
          void chats.archiveChat(id);
        },
      },
      {
        id: 'delete',
        label: t('common.delete'),
        icon: 'trash',
        hint: shortcutLabel('Del', capabilities.clientPlatform),
        danger: true,
        run: () => askDelete(chat),
      },
    ];
    const hidden = [
      ...(runsOnServer(chat) ? ['move'] : []),
      ...(chats.isUnmade(id) ? ['fork', 'duplicate', 'export'] : []),
    ];
    return actions.filter(action => !hidden.includes(action.id));
  });

  const rename = (chat: ChatRecord, name: string) => {
    if (name.trim() !== chatTitleText(t, chat).trim()) void chats.renameChat(chat.id, name);
    return true;
  };

  const element = (
    <>
      {menu.element}
      {copying.element}
      {renamed && (
        <RenameDialog
          initialName={chatTitleText(t, renamed)}
          onRename={name => rename(renamed, name)}
          onClose={() => askTitle(null)}
        />
      )}
      {moved && (
        <MoveChatDialog
          chat={moved}
          onClose={() => {
            onLeave?.();
            askProject(null);
          }}
        />
      )}
      {deleted && (
        <ConfirmDialog
          open
          title={t('chats.deleteTitle')}
          confirmLabel={t('common.delete')}
          confirmIcon="trash"
          onCancel={() => askDelete(null)}
          onConfirm={() => {
            onLeave?.();
            askDelete(null);
            void chats.removeChat(deleted.id);
          }}
        >
          {t(runsOnServer(deleted) ? 'chats.deleteServerText' : 'chats.deleteText', {
            title: chatTitleText(t, deleted),
          })}
        </ConfirmDialog>
      )}
    </>
  );
  return { ...menu, askDelete, element };
}
