import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { projectKey } from '../../../src/domain/projects/projects.ts';
import type { RemoteProjectEntry } from '../../../src/domain/servers/environments.ts';
import { executionTargetOf } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Disclosure } from '../../kit/disclosure.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { Spinner } from '../../kit/spinner.tsx';

/** The folder that all tasks of the server share. */
const SHARED_FOLDER = 'global';

/** What lies on a server that is connected directly. */
export function ServerProjects({ connectionId }: { readonly connectionId: string }) {
  const t = useT();
  const app = useApp();
  const { servers } = app;
  const own = useStore(state => state.settings.projects);
  const chats = useStore(state => state.chats);
  const action = useAction({ exclusive: true });
  const resource = useOptimisticResource(app, `projects:${connectionId}`, () =>
    servers.projects(connectionId),
  );
  const menu = useRowMenu<RemoteProjectEntry>(t('remote.projects.title'), ({ id }) => [
    {
      id: 'remove',
      icon: 'trash',
      label: t('remote.projects.remove'),
      description: t('remote.projects.removeMenuHint'),
      danger: true,
      run: () =>
        void action.run(() =>
          resource.mutate(
            known => known.filter(project => project.id !== id),
            () => servers.removeProject(connectionId, id),
          ),
        ),
    },
  ]);

  const projects = resource.value?.filter(({ id }) => id !== SHARED_FOLDER);
  const error =
    action.error ?? (resource.error === null ? null : errorMessageText(t, resource.error));
  const title = t('remote.projects.title');
  return (
    <Disclosure title={projects ? `${title} · ${projects.length}` : title}>
      {error && <Callout tone="err">{error}</Callout>}
      {projects?.length === 0 && !error && (
        <p className="server-hint">{t('remote.projects.empty')}</p>
      )}
      {projects && projects.length > 0 && (
        <ul className="server-projects">
          {projects.map(project => {
            const { id, directory, name } = project;
            const local = own.find(
              ({ remote }) => remote?.connectionId === connectionId && remote.projectId === id,
            );
            const count = chats.filter(chat => isIn(chat, connectionId, project)).length;
            return (
              <li key={id}>
                <div className="server-text">
                  {local ? (
                    <Button
                      variant="ghost"
                      size="sm"
                      title={directory}
                      onClick={() => {
                        app.closeSettings();
                        app.projects.openProject(projectKey(local));
                      }}
                    >
                      {local.name}
                    </Button>
                  ) : (
                    <code className="server-directory">{directory}</code>
                  )}
                  <p className="server-hint">
                    {local ? t('remote.projects.chats', { count }) : t('remote.projects.notHere')}
                  </p>
                </div>
                {action.busy ? (
                  <Spinner />
                ) : (
                  <IconButton
                    icon="more"
                    size="sm"
                    label={`${t('common.more')}: ${local?.name ?? name}`}
                    aria-haspopup="menu"
                    onClick={event => menu.open(project, event, false)}
                  />
                )}
              </li>
            );
          })}
        </ul>
      )}
      {menu.element}
    </Disclosure>
  );
}

/** Chats of earlier versions name only the folder. */
function isIn(
  { settings }: ChatRecord,
  connectionId: string,
  { id, directory }: RemoteProjectEntry,
): boolean {
  const target = executionTargetOf(settings);
  if (target.kind !== 'remote' || target.connectionId !== connectionId) return false;
  return target.projectId === undefined ? target.directory === directory : target.projectId === id;
}
