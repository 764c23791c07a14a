/** Wires the projects that have their home on a server, and the folders on their way there. */
import { join } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { isNamedProjectId, projectKey } from '../../../domain/projects/projects.ts';
import { localTaskHoldsFolder, serverTaskSettings } from '../../../domain/servers/server-tasks.ts';
import type { StoredProject } from '../../../domain/settings/settings-document.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { copyConsent } from '../../consents/copy-consent.ts';
import { fail } from '../../ports/validators/ipc-validate.ts';
import type { FileAccess } from '../../services/files/file-access.ts';
import { canonicalPath, isInside } from '../../services/files/paths.ts';
import type { ServerProjects } from '../../services/server-chats/remote-agent-service.ts';
import type { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import type { ProjectFilesService } from '../../services/servers/projects/project-files-service.ts';
import { CHAT_KEY, type ProjectHomes } from '../../services/servers/projects/project-homes.ts';
import { RemoteDirectoryAuthority } from '../../services/servers/projects/remote-directory-authority.ts';
import {
  type PublishedProject,
  RemoteProjects,
} from '../../services/servers/projects/remote-projects.ts';
import { LocalTransferService } from '../../services/servers/transfers/local-transfer-service.ts';
import type { Profile } from '../open-profile.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface RemoteProjectsOptions extends Pick<Profile, 'settings' | 'store' | 'userData'> {
  readonly platform: Pick<ShellPlatform, 'messageBox'>;
  readonly access: FileAccess;
  readonly projectHomes: ProjectHomes;
}

export interface RemoteProjectsServices {
  readonly remoteConnections: RemoteConnections;
  readonly projectFiles: ProjectFilesService;
  /** Whether a chat on the server works in the folder. */
  readonly ownsDirectory: (connectionId: string, directory: string) => boolean;
}

export type RemoteProjectServices = ReturnType<typeof createRemoteProjects>;

export function createRemoteProjects(
  { platform, settings, store, userData, access, projectHomes }: RemoteProjectsOptions,
  { remoteConnections, projectFiles, ownsDirectory }: RemoteProjectsServices,
) {
  const transfers = new LocalTransferService(store, join(userData, 'remote-transfers'));
  const remoteProjects = new RemoteProjects({
    store,
    homes: projectHomes,
    access,
    transfers,
    files: projectFiles,
    direct: id => remoteConnections.get(id).kind === 'opencode',
    async confirmCopy(id, folders) {
      const question = copyConsent(settings.language(), remoteConnections.get(id), folders);
      return (await platform.messageBox(question)) === 0;
    },
    assertCopy(folder) {
      const place = canonicalPath(folder);
      const isHeld = localTaskHoldsFolder(store.busyChats(), path => {
        const held = canonicalPath(path);
        return isInside(held, place) || isInside(place, held);
      });
      if (isHeld) throw new VerdalError('project-local-task-still-running');
    },
    publish: project =>
      settings.queued(() => {
        settings.change({ projects: withPublished(settings.doc.projects ?? [], project) });
      }),
  });
  const directories = new RemoteDirectoryAuthority({
    connection: id => remoteConnections.get(id),
    refresh: id => remoteConnections.projects(id),
    known: (id, directory) =>
      projectHomes.at(id, directory) !== null ||
      remoteConnections.ownsDirectory(id, directory) ||
      ownsDirectory(id, directory),
  });

  return {
    transfers,
    remoteProjects,
    ownedRemoteDirectory,
    forChats: projectsOfChats(),

    /** The task as a server would run it, unless it names a folder that isn't the user's there. */
    async remoteTaskSettings(task: TaskSettings): Promise<TaskSettings> {
      const target = executionTargetOf(task);
      if (target.kind === 'local') return task;
      const { connectionId, directory } = target;
      if (directory === '/') fail('remote-directory-not-authorized');
      await ownedRemoteDirectory(connectionId, directory);
      return serverTaskSettings(task, remoteConnections.get(connectionId));
    },

    /** The server has deleted the project: its folder here is an ordinary one again. */
    async forgetProject(connectionId: string, projectId: string): Promise<void> {
      remoteProjects.forgetProject(connectionId, projectId);
      await showHomes();
    },

    /** What is kept of a server that is being removed, in the order in which it goes. */
    cleanupsFor: (id: string): readonly (() => unknown)[] => [
      () => transfers.forgetConnection(id),
      () => remoteProjects.forgetConnection(id),
      showHomes,
      () => projectFiles.forgetConnection(id),
      () => directories.forget(id),
    ],
  };

  function showHomes(): Promise<void> {
    return settings.queued(() => {
      const { projects } = settings.doc;
      if (projects) settings.change({ projects: projectHomes.projectSettings(projects) });
    });
  }

  function projectsOfChats(): ServerProjects {
    return {
      projectFiles,
      prepareProject: (...task) => remoteProjects.prepare(...task),
      projectGroup(...place) {
        const key = projectHomes.at(...place)?.key;
        if (key?.startsWith(CHAT_KEY)) return null;
        return key !== undefined && isNamedProjectId(key) ? key : undefined;
      },
      projectIdentity: (...place) => projectHomes.at(...place)?.source ?? undefined,
    };
  }

  /** Gives the folder back, or refuses it. */
  async function ownedRemoteDirectory(connectionId: string, directory: string): Promise<string> {
    if (await directories.authorized(connectionId, directory)) return directory;
    return fail('remote-directory-not-authorized');
  }
}

/** The project comes last, as the one that was used just now. */
function withPublished(
  projects: readonly StoredProject[],
  { source, name, home, groupId }: PublishedProject,
): readonly StoredProject[] {
  const place = canonicalPath(source);
  const known =
    projects.find(({ id }) => id !== undefined && id === groupId) ??
    projects.find(({ id, path }) => id === undefined && canonicalPath(path) === place);
  const now = Date.now();
  const project = known ?? {
    ...(groupId !== undefined && { id: groupId }),
    path: source,
    name,
    createdAt: now,
    updatedAt: now,
  };
  const others = projects.filter(other => !known || projectKey(other) !== projectKey(known));
  return [...others, { ...project, mode: 'rw', remote: home }];
}
