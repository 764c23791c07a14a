/** Where the agent that decides for the user has been chosen: for a folder, or a server's project. */
import type { ExecutionTarget } from '../../shared/remote-input-schema.ts';
import { projectFolders } from '../projects/projects.ts';
import type { StoredProject } from '../settings/settings-document.ts';

export function decisionScope(
  folder: string | null | undefined,
  target?: ExecutionTarget | null,
): string {
  if (target?.kind !== 'remote') return folder ?? '';
  const { connectionId, projectId, directory } = target;
  return `remote:${connectionId}:${projectId ? `project:${projectId}` : directory}`;
}

/** Everything under which a choice for the project may have been remembered. */
export function projectDecisionScopes(
  project: StoredProject | null | undefined,
  key: string,
): ReadonlySet<string> {
  const scopes = new Set([key]);
  if (!project) return scopes;
  for (const { path } of projectFolders(project)) scopes.add(decisionScope(path));
  if (project.remote) {
    const { connectionId, directory, projectId } = project.remote;
    const target = { kind: 'remote', connectionId, directory } as const;
    scopes.add(decisionScope(null, { ...target, projectId })).add(decisionScope(null, target));
  }
  return scopes;
}
