/** The left column of the window: what leads to the pages, projects, chats and the account. */
import { AccountMenu } from '../account/account-menu.tsx';
import { useApp, useHomeStore, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { ComputerSwitcher } from '../computers/sidebar/computer-switcher.tsx';
import { PeerSidebar } from '../computers/sidebar/peer-sidebar.tsx';
import { ProjectEditorDialog } from '../projects/project-editor-dialog.tsx';
import { UpdateCard } from '../updates/update-card.tsx';
import { ListedChats } from './listed-chats.tsx';
import { NewTaskButton } from './new-task-button.tsx';
import { ProjectsGroup } from './projects-group.tsx';
import { RecentChatsGroup } from './recent-chats-group.tsx';
import { sidebarArrowKey } from './row-focus.ts';
import { RowMenus } from './row-menus.tsx';
import { SearchButton } from './search-button.tsx';
import { SidebarResizer } from './sidebar-resizer.tsx';
import { ViewRows } from './view-rows.tsx';
import './sidebar.css';

export function Sidebar() {
  const app = useApp();
  const collapsed = useHomeStore(state => state.settings.sidebarCollapsed);
  const isCreatingProject = useStore(state => state.ui.projectEditorOpen);
  return (
    <>
      {collapsed ? <CollapsedSidebar /> : <ExpandedSidebar />}
      {isCreatingProject && (
        <ProjectEditorDialog onClose={() => app.patchUi({ projectEditorOpen: false })} />
      )}
    </>
  );
}

function ExpandedSidebar() {
  const peer = useStore(({ peers }) => (peers.state.status === 'active' ? peers.selected : null));
  return (
    <SidebarResizer>
      <ComputerSwitcher />
      {peer === null ? <OwnRows /> : <PeerSidebar key={peer} deviceId={peer} />}
      <UpdateCard />
      <AccountMenu />
    </SidebarResizer>
  );
}

/** Of the computer whose screens are shown. */
function OwnRows() {
  return (
    <ListedChats>
      <RowMenus>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the rows in it */}
        <div
          className="sidebar-rows"
          onKeyDown={event => sidebarArrowKey(event, event.currentTarget)}
        >
          <div className="sidebar-pages">
            <NewTaskButton />
            <SearchButton />
            <ViewRows />
          </div>
          <div className="sidebar-scroll">
            <ProjectsGroup />
            <RecentChatsGroup />
          </div>
        </div>
      </RowMenus>
    </ListedChats>
  );
}

function CollapsedSidebar() {
  const t = useT();
  return (
    <nav className="sidebar is-collapsed" aria-label={t('nav.menu')}>
      <div className="sidebar-pages">
        <NewTaskButton compact />
        <SearchButton compact />
        <ViewRows compact />
      </div>
      <div className="sidebar-foot">
        <UpdateCard compact />
        <AccountMenu compact />
      </div>
    </nav>
  );
}
