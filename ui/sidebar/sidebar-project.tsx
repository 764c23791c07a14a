/** A project in the sidebar. As long as projects have no page, a click unfolds its chats here. */
import { type KeyboardEvent, useMemo, useState } from 'react';
import type { ProjectEntry } from '../../src/application/projects/derive-projects.ts';
import { chatsOfProject, taskProjectKey } from '../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { PlaceBadge } from '../frame/place-badge.tsx';
import { FadeText } from '../kit/fade-text.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { ChatList } from './chat-list.tsx';
import { useListedChats } from './listed-chats.tsx';
import { useRowMenus } from './row-menus.tsx';
import { SidebarRow } from './sidebar-row.tsx';
import './sidebar-project.css';

export function SidebarProject({ project }: { readonly project: ProjectEntry }) {
  const t = useT();
  const { chats } = useApp();
  const { openProjectMenu } = useRowMenus();
  const [open, setOpen] = useState(false);
  const { path: key, name } = project;
  const connections = useStore(state => state.remoteConnections);
  const isDrafted = useStore(
    ({ ui, activeChatId, draftSettings }) =>
      ui.view === 'task' && activeChatId === null && taskProjectKey(draftSettings) === key,
  );

  const foldByKey = (event: KeyboardEvent) => {
    if (event.key === 'ArrowRight' || event.key === 'ArrowLeft')
      setOpen(event.key === 'ArrowRight');
  };

  return (
    <li>
      <SidebarRow
        title={project.named ? name : key}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        onKeyDown={foldByKey}
        onContextMenu={event => openProjectMenu(project, event, true)}
        actions={
          <>
            <IconButton
              icon="plus"
              size="xs"
              label={t('project.newTask')}
              onClick={() => chats.newChat(key)}
            />
            <IconButton
              icon="more"
              size="xs"
              label={t('project.menu')}
              aria-haspopup="menu"
              onClick={event => openProjectMenu(project, event, false)}
            />
          </>
        }
      >
        <Icon
          name={project.remote ? 'globe' : open ? 'folderOpen' : 'folder'}
          className={isDrafted ? 'sidebar-project-drafted' : undefined}
        />
        <FadeText text={name} deferMeasurement>
          {name}
        </FadeText>
        <PlaceBadge compact home={project.remote} connections={connections} />
      </SidebarRow>
      {open && <ProjectChats projectKey={key} />}
    </li>
  );
}

function ProjectChats({ projectKey }: { readonly projectKey: string }) {
  const t = useT();
  const listed = useListedChats();
  const overrides = useStore(state => state.settings.chatProjects);
  const chats = useMemo(
    () => chatsOfProject(listed, projectKey, overrides),
    [listed, projectKey, overrides],
  );
  return (
    <div className="sidebar-project-chats">
      {chats.length > 0 ? (
        <ChatList chats={chats} />
      ) : (
        <p className="sidebar-note">{t('project.noChats')}</p>
      )}
    </div>
  );
}
