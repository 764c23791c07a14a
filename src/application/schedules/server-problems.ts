/** What keeps a server from taking a scheduled task. */
import type { RemoteModelEntry } from '../../domain/servers/environments.ts';
import type { RemoteCapabilities } from '../../domain/servers/server-features.ts';
import type { TaskTools } from '../../domain/tasks/task-settings.ts';
import type { TextKey } from '../texts/translator.ts';

/** What is known of the server that is chosen for the task. */
export interface ServerReadiness {
  readonly isConnected: boolean;
  /** Managed servers give the task no tools, and need a project of theirs. */
  readonly isDirect: boolean;
  readonly catalogue: 'loading' | 'failed' | 'ready';
  readonly features: Pick<RemoteCapabilities, 'schedules' | 'browser' | 'connectors'> | null;
  readonly hasProject: boolean;
  /** Undefined when the server doesn't offer the task's model. */
  readonly model: Pick<RemoteModelEntry, 'providerId'> | undefined;
  readonly tools: TaskTools;
}

export const SERVER_PROBLEM_TEXTS = {
  offline: 'scheduled.unified.targetUnavailable',
  catalogLoading: 'remote.loading.catalog',
  catalogError: 'scheduled.problem.catalogError',
  schedulesUnsupported: 'remote.features.schedulesUnavailable',
  project: 'scheduled.problem.project',
  remoteModel: 'scheduled.problem.remoteModel',
  remoteProvider: 'scheduled.problem.remoteProvider',
  desktopTools: 'scheduled.problem.desktopTools',
  browserUnsupported: 'scheduled.problem.browserUnsupported',
  connectorsUnsupported: 'scheduled.problem.connectorsUnsupported',
} as const satisfies Readonly<Record<string, TextKey>>;

export type ServerProblemCode = keyof typeof SERVER_PROBLEM_TEXTS;

export function serverProblem(server: ServerReadiness): ServerProblemCode | null {
  const { isDirect, catalogue, features, model, tools } = server;
  if (!server.isConnected) return 'offline';
  if (catalogue === 'loading') return 'catalogLoading';
  if (catalogue === 'failed') return 'catalogError';
  if (!features?.schedules) return 'schedulesUnsupported';
  if (!isDirect && !server.hasProject) return 'project';
  if (!model) return 'remoteModel';
  if (!isDirect) return null;
  if (model.providerId !== 'tarn') return 'remoteProvider';
  if (tools.computerUse || tools.documents) return 'desktopTools';
  if (tools.browser && !features.browser) return 'browserUnsupported';
  return tools.connectors.length > 0 && !features.connectors ? 'connectorsUnsupported' : null;
}
