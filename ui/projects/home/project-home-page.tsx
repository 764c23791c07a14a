/** A project of this computer: its folders, what it has cost, and its chats. */
import { useMemo } from 'react';
import { folderName } from '../../../src/application/projects/derive-projects.ts';
import { isListed } from '../../../src/domain/chats/chat-rules.ts';
import { chatsOfProject } from '../../../src/domain/projects/projects.ts';
import { useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { useSelection } from '../../bulk/use-selection.ts';
import { ChatTable } from '../../chats/table/chat-table.tsx';
import { useChatBulkActions } from '../../chats/table/use-chat-bulk-actions.tsx';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Page } from '../../kit/page.tsx';
import { useProjects } from '../use-projects.ts';
import { ProjectActions, useHomeReachable } from './project-actions.tsx';
import { ProjectFigures } from './project-figures.tsx';
import { SourceFolders } from './source-folders.tsx';
import './project-home-page.css';

const MINUTE = 60_000;

export function ProjectHomePage({ path }: { readonly path: string }) {
  const t = useT();
  const now = useNow(MINUTE);
  const all = useStore(state => state.chats);
  const chatProjects = useStore(state => state.settings.chatProjects);
  const listed = useMemo(() => all.filter(isListed), [all]);
  const project = useProjects(listed).find(entry => entry.path === path);
  const chats = useMemo(
    () => chatsOfProject(listed, path, chatProjects).toSorted((a, b) => b.updatedAt - a.updatedAt),
    [listed, path, chatProjects],
  );
  const groups = useMemo(() => [{ key: path, chats }], [path, chats]);
  const selection = useSelection(useMemo(() => chats.map(({ id }) => id), [chats]));
  const bulk = useChatBulkActions(selection);
  const name = project?.name ?? folderName(path);
  const home = project?.remote;
  const isOnline = useHomeReachable(home);
  const connections = useStore(state => state.remoteConnections);

  return (
    <Page
      title={name}
      mark={<Icon name="folderOpen" size={20} />}
      actions={<ProjectActions {...{ path, name, project, chats }} />}
    >
      {project?.named ? (
        <SourceFolders folders={project.folders ?? []} />
      ) : (
        <p className="project-path">{home ? t('project.home.serverProject') : path}</p>
      )}
      {home && (
        <>
          <PlaceBadge home={home} connections={connections} />
          <p className="project-note">
            {t('project.home.authoritativeHint')}
            {!isOnline && ` ${t('project.home.offlineHint')}`}
          </p>
        </>
      )}
      <ProjectFigures project={project} chats={chats} now={now} />
      {chats.length === 0 ? (
        <EmptyState icon="sparkles" title={t('project.noChats')} hint={t('project.noChatsHint')} />
      ) : (
        <ChatTable groups={groups} now={now} selection={selection} />
      )}
      {bulk.element}
    </Page>
  );
}
