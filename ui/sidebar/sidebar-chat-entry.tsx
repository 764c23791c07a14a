/** A chat in the sidebar: its row, or the editor of its title. */
import { type KeyboardEvent, memo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { chatProjectPath } from '../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { PlaceBadge } from '../frame/place-badge.tsx';
import { InlineRename } from './inline-rename.tsx';
import { useHeldOrder } from './listed-chats.tsx';
import { useRowMenus } from './row-menus.tsx';
import { SidebarChatRow } from './sidebar-chat-row.tsx';

interface SidebarChatEntryProps {
  readonly chat: ChatRecord;
  readonly depth: number;
  readonly forks: number;
  readonly folded: boolean;
  readonly onToggleForks: (chatId: string) => void;
}

function Entry({ chat, depth, forks, folded, onToggleForks }: SidebarChatEntryProps) {
  const t = useT();
  const { chats } = useApp();
  const menus = useRowMenus();
  const button = useRef<HTMLButtonElement>(null);
  const [renaming, setRenaming] = useState(false);
  useHeldOrder(renaming);
  const active = useStore(({ ui, activeChatId }) => ui.view === 'task' && activeChatId === chat.id);
  const queued = useStore(({ queues }) => queues[chat.id]?.items.length ?? 0);
  const connections = useStore(state => state.remoteConnections);
  const project = useStore(({ settings }) => {
    const key = chatProjectPath(chat, settings.chatProjects);
    return settings.projects.find(({ id }) => id === key)?.name ?? key;
  });
  const title = chatTitleText(t, chat);

  const finishRename = (newTitle: string | null, byKey: boolean) => {
    if (newTitle !== null && newTitle !== title.trim()) void chats.renameChat(chat.id, newTitle);
    if (!byKey) return setRenaming(false);
    flushSync(() => setRenaming(false));
    button.current?.focus();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'F2') setRenaming(true);
    else if (event.key === 'Delete') menus.askDelete(chat, event.currentTarget);
    else return;
    event.preventDefault();
  };

  if (renaming) return <InlineRename title={title} depth={depth} onFinish={finishRename} />;
  return (
    <SidebarChatRow
      buttonRef={button}
      title={title}
      folder={project}
      active={active}
      pinned={chat.pinned}
      queued={queued}
      status={chat.status}
      place={
        <PlaceBadge compact target={chat.settings.executionTarget} connections={connections} />
      }
      depth={depth}
      forks={
        forks > 0 ? { count: forks, open: !folded, onToggle: () => onToggleForks(chat.id) } : null
      }
      onSelect={() => chats.selectChat(chat.id)}
      onMenu={(event, atPointer) =>
        menus.openChatMenu(chat, event, atPointer, () => setRenaming(true))
      }
      onKeyDown={onKeyDown}
    />
  );
}

/** A change of one chat draws only its own row. */
export const SidebarChatEntry = memo(Entry);
