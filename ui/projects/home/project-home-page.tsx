/** A project of this computer: its folders, what it has cost, and its chats. */
import { useMemo, useState } from 'react';
import {
  folderName,
  type ProjectEntry,
} from '../../../src/application/projects/derive-projects.ts';
import { isListed } from '../../../src/domain/chats/chat-rules.ts';
import { chatsOfProject } from '../../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { useSelection } from '../../bulk/use-selection.ts';
import { ChatTable } from '../../chats/table/chat-table.tsx';
import { useChatBulkActions } from '../../chats/table/use-chat-bulk-actions.tsx';
import { Button } from '../../kit/button.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Page } from '../../kit/page.tsx';
import { ProjectEditorDialog } from '../project-editor-dialog.tsx';
import { useProjectMenu } from '../use-project-menu.tsx';
import { useProjects } from '../use-projects.ts';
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

  return (
    <Page
      title={name}
      mark={<Icon name="folderOpen" size={20} />}
      actions={<ProjectActions path={path} name={name} project={project} />}
    >
      {project?.named ? (
        <SourceFolders folders={project.folders ?? []} />
      ) : (
        <p className="project-path">{path}</p>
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

interface ProjectActionsProps {
  readonly path: string;
  readonly name: string;
  readonly project: ProjectEntry | undefined;
}

function ProjectActions({ path, name, project }: ProjectActionsProps) {
  const t = useT();
  const { chats, fileActions, capabilities } = useApp();
  const stored = useStore(({ settings }) => settings.projects.find(({ id }) => id === path));
  const menu = useProjectMenu();
  const [isEditing, setEditing] = useState(false);
  return (
    <>
      {capabilities.nativeApps && !project?.named && (
        <Button variant="ghost" icon="externalLink" onClick={() => void fileActions.openFile(path)}>
          {t('project.openFolder')}
        </Button>
      )}
      {!project?.remote && (
        <IconButton
          icon="trash"
          label={t('project.remove')}
          onClick={() => menu.askRemove({ path, name })}
        />
      )}
      {capabilities.nativeApps && stored && (
        <Button variant="ghost" icon="pencil" onClick={() => setEditing(true)}>
          {t('project.edit')}
        </Button>
      )}
      <Button icon="plus" onClick={() => chats.newChat(path)}>
        {t('project.newTask')}
      </Button>
      {menu.element}
      {isEditing && stored && (
        <ProjectEditorDialog project={stored} onClose={() => setEditing(false)} />
      )}
    </>
  );
}
