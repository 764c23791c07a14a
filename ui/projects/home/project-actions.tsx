import { useState } from 'react';
import type { ProjectEntry } from '../../../src/application/projects/derive-projects.ts';
import { targetReachable } from '../../../src/application/tasks/task-places.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import type { RemoteProjectHome } from '../../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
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
  return (
    <>
      {home && <DownloadButton home={home} chats={chats} />}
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

interface DownloadButtonProps {
  readonly home: RemoteProjectHome;
  readonly chats: readonly ChatRecord[];
}

/** A server hands out a project by one of its chats. */
function DownloadButton({ home, chats }: DownloadButtonProps) {
  const t = useT();
  const { projects } = useApp();
  const { busy, run } = useAction({ exclusive: true });
  const isOnline = useHomeReachable(home);
  const chat = chats.find(({ settings: { executionTarget: target } }) => {
    return target?.kind === 'remote' && target.connectionId === home.connectionId;
  });
  return (
    <Button
      variant="ghost"
      icon="download"
      busy={busy}
      disabled={!chat || !isOnline}
      onClick={() => chat && run(() => projects.downloadProject(chat.id))}
    >
      {t('project.home.download')}
    </Button>
  );
}

/** On this computer a project always is. */
export function useHomeReachable(home: RemoteProjectHome | undefined): boolean {
  return useStore(
    ({ remoteConnections }) =>
      !home || targetReachable({ kind: 'remote', ...home }, remoteConnections),
  );
}
