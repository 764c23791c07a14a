/** The project that the row over the composer names. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import {
  type ChatProjects,
  chatProjectPath,
  projectFolders,
  projectKey,
  taskProjectKey,
} from '../../domain/projects/projects.ts';
import type { StoredProject } from '../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';

export interface ComposerProject {
  readonly name: string;
  /** The paths that belong to the project, and so can't be taken from the task. */
  readonly folders: readonly string[];
}

interface ProjectSources {
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  readonly links: ChatProjects;
  readonly projects: readonly StoredProject[];
}

export function composerProject(sources: ProjectSources): ComposerProject | null {
  const { chat, settings, links, projects } = sources;
  const key = chat ? chatProjectPath(chat, links) : taskProjectKey(settings, '');
  if (!key) return null;
  const project = projects.find(stored => projectKey(stored) === key);
  if (!project) return { name: lastSegment(key), folders: [key] };
  return {
    name: project.name || lastSegment(project.path),
    folders: projectFolders(project).map(({ path }) => path),
  };
}
