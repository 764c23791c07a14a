import { memo } from 'react';
import { useT } from '../app/use-t.ts';
import { Sidebar } from '../sidebar/sidebar.tsx';
import { StatusBanners } from './status-banners.tsx';
import './main-layout.css';

/** What a user who is signed in sees: the list of chats, and beside it the task. */
export const MainLayout = memo(function MainLayout() {
  const t = useT();
  return (
    <div className="main">
      <Sidebar />
      <section className="center" aria-label={t('shell.taskRegion')}>
        <StatusBanners />
      </section>
    </div>
  );
});
