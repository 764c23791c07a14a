import { memo } from 'react';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { ChatPage } from '../chats/chat-page.tsx';
import { NewTaskPage } from '../chats/new-task-page.tsx';
import { Sidebar } from '../sidebar/sidebar.tsx';
import { StatusBanners } from './status-banners.tsx';
import './main-layout.css';

/** What a user who is signed in sees: the list of chats, and beside it the task. */
export const MainLayout = memo(function MainLayout() {
  const t = useT();
  const chatId = useStore(state => state.activeChatId);
  return (
    <div className="main">
      <Sidebar />
      <section className="center" aria-label={t('shell.taskRegion')}>
        <StatusBanners />
        {chatId === null ? <NewTaskPage /> : <ChatPage key={chatId} chatId={chatId} />}
      </section>
    </div>
  );
});
