import { lazy, memo } from 'react';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { ChatPage } from '../chats/chat-page.tsx';
import { NewTaskPage } from '../chats/new-task-page.tsx';
import { MountWhen, Suspended } from '../routes/lazy-views.tsx';
import { SearchDialogHost } from '../search/search-dialog.tsx';
import { Sidebar } from '../sidebar/sidebar.tsx';
import { shownPane } from '../workspace/panes.ts';
import { StatusBanners } from './status-banners.tsx';
import { VIEWS } from './views.ts';
import './main-layout.css';

const FilePreviewDialog = lazy(() => import('../workspace/viewer/file-preview-dialog.tsx'));
const WorkspacePanel = lazy(() => import('../workspace/workspace-panel.tsx'));

/** What a user who is signed in sees: the sidebar, and beside it the task or another page. */
export const MainLayout = memo(function MainLayout() {
  const t = useT();
  return (
    <div className="main">
      <Sidebar />
      <section className="center" aria-label={t('shell.taskRegion')}>
        <StatusBanners />
        <ShownView />
      </section>
      <Workspace />
      <SearchDialogHost />
      <FilePreview />
    </div>
  );
});

function ShownView() {
  const Page = useStore(({ ui }) => VIEWS[ui.view]?.Page);
  if (!Page) return <TaskPage />;
  return (
    <Suspended>
      <Page />
    </Suspended>
  );
}

function TaskPage() {
  const chatId = useStore(state => state.activeChatId);
  return chatId === null ? <NewTaskPage /> : <ChatPage key={chatId} chatId={chatId} />;
}

function FilePreview() {
  const shown = useStore(({ ui }) => ui.filePreview !== null);
  return (
    <MountWhen when={shown}>
      <Suspended fallback={null}>
        <FilePreviewDialog />
      </Suspended>
    </MountWhen>
  );
}

/** Loaded when it is first opened, and kept from then on. */
function Workspace() {
  const shown = useStore(
    ({ ui }) => ui.workspaceOpen && ui.view === 'task' && shownPane(ui.workspaceTab) !== undefined,
  );
  return (
    <MountWhen when={shown}>
      <Suspended fallback={null}>
        <WorkspacePanel shown={shown} />
      </Suspended>
    </MountWhen>
  );
}
