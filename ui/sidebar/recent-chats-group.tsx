import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { EmptyState } from '../kit/empty-state.tsx';
import { ChatList } from './chat-list.tsx';
import { useListedChats } from './listed-chats.tsx';
import { SidebarGroup } from './sidebar-group.tsx';

export function RecentChatsGroup() {
  const t = useT();
  const chats = useListedChats();
  const isRead = useStore(state => state.chatsRead);
  return (
    <SidebarGroup title={t('nav.recent')} flag="recentCollapsed">
      {chats.length > 0 && <ChatList chats={chats} />}
      {chats.length === 0 && isRead && <EmptyState icon="sparkles" hint={t('chats.empty')} />}
    </SidebarGroup>
  );
}
