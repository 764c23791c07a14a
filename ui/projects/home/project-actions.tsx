import { useState } from 'react';
import type { ProjectEntry } from '../../../src/application/projects/derive-projects.ts';
import { targetReachable } from '../../../src/application/tasks/task-places.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import type { RemoteProjectHome } from '../../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { DownloadProjectButton } from '../download-project-button.tsx';
import { ProjectEditorDialog } from '../project-editor-dialog.tsx';
import { useProjectMenu } from '../use-project-menu.tsx';

interface ProjectActionsProps {
  readonly path: string;
  readonly name: string;
  readonly project: ProjectEntry | undefined;
  readonly chats: readonly ChatRecord[];
}

export function ProjectActions({ path, name, project, chats }: ProjectActionsProps) {
  const t = useT();
  const app = useApp();
  const stored = useStore(({ settings }) => settings.projects.find(({ id }) => id === path));
  const menu = useProjectMenu();
  const [isEditing, setEditing] = useState(false);
  const { nativeApps } = app.capabilities;
  const home = project?.remote;
  const isOnline = useHomeReachable(home);
  const onServer = chats.find(({ settings: { executionTarget: target } }) => {
    return target?.kind === 'remote' && target.connectionId === home?.connectionId;
  });
  return (
    <>
      {home && <DownloadProjectButton chatId={onServer?.id} online={isOnline} />}
      {!home && nativeApps && !project?.named && (
        <Button
          variant="ghost"
          icon="externalLink"
          onClick={() => void app.fileActions.openFile(path)}
        >
          {t('project.openFolder')}
        </Button>
      )}
      {!home && (
        <IconButton
          icon="trash"
          label={t('project.remove')}
          onClick={() => menu.askRemove({ path, name })}
        />
      )}
      {nativeApps && stored && (
        <Button variant="ghost" icon="pencil" onClick={() => setEditing(true)}>
          {t('project.edit')}
        </Button>
      )}
      <Button icon="plus" onClick={() => app.chats.newChat(path)}>
        {t('project.newTask')}
      </Button>
      {menu.element}
      {isEditing && stored && (
        <ProjectEditorDialog project={stored} onClose={() => setEditing(false)} />
      )}
    </>
  );
}

/** On this computer a project always is. */
export function useHomeReachable(home: RemoteProjectHome | undefined): boolean {
  return useStore(
    ({ remoteConnections }) =>
      !home || targetReachable({ kind: 'remote', ...home }, remoteConnections),
  );
}
