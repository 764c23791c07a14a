/** Environments of managed servers that were asked for and have no chat yet. */
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import type { ExecutionTarget, TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import type { CloudOptions } from '../../servers/cloud/cloud-control.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { RemoteBinding } from '../journal-records.ts';
import type { LifecycleServices } from './lifecycle-services.ts';

const ENVIRONMENT_READY_WAIT_MS = 30_000;
export const ENVIRONMENT_POLL_MS = 1000;

type EnvironmentStops = Pick<RemoteConnections, 'environment' | 'environments' | 'stopEnvironment'>;
export type RemoteTarget = Extract<ExecutionTarget, { kind: 'remote' }>;

export function remoteTargetOf(settings: TaskSettings): RemoteTarget {
  const target = executionTargetOf(settings);
  if (target.kind === 'remote') return target;
  throw new VerdalError('remote-target-required');
}

/** The engine that works in the directory: that of the environment, where there is one. */
export function engineOf(
  { connections }: Pick<LifecycleServices, 'connections'>,
  { connectionId, directory }: Pick<RemoteTarget, 'connectionId' | 'directory'>,
  environment: Pick<RemoteEnvironment, 'id' | 'generation'> | undefined,
): Promise<RemoteClients> {
  const { id, generation } = environment ?? {};
  return connections.clients(connectionId, directory, id, generation);
}

/** By which a server knows a request that comes again. */
export function newRequestId(prefix: 'create_' | 'resume_' | 'fork_'): string {
  return prefix + randomBytes(16).toString('hex');
}

export function isWorking({ status }: RemoteEnvironment): boolean {
  return status === 'ready' || status === 'running';
}

function hasEnded({ status }: RemoteEnvironment): boolean {
  return status === 'stopped' || status === 'stopping' || status === 'quarantined';
}

/** Undefined once the server has cleared it away: asked for it alone, a server only refuses. */
export async function environmentIn(
  connections: Pick<RemoteConnections, 'environments'>,
  connectionId: string,
  environmentId: string,
): Promise<RemoteEnvironment | undefined> {
  return (await connections.environments(connectionId)).find(({ id }) => id === environmentId);
}

/** The record of a request for an environment, which outlives the application. */
export interface EnvironmentRequest {
  readonly connectionId: string;
  current(): { readonly requestId: string; readonly environmentId: string | undefined };
  allocate(requestId: string): Promise<RemoteEnvironment>;
  /** The request has led to it. */
  keep(environmentId: string): void;
  /** Puts another request in its place. */
  renew(): void;
}

/**
 * What the server has made for the request, or makes now. No chat is bound to it yet: one that has
 * ended meanwhile, or was cleared away, is of no use to anybody, and another is asked for.
 */
export async function requestedEnvironment(
  { connections }: Pick<LifecycleServices, 'connections'>,
  request: EnvironmentRequest,
): Promise<RemoteEnvironment> {
  const { connectionId } = request;
  const { requestId, environmentId } = request.current();
  const found =
    environmentId === undefined
      ? await make()
      : await environmentIn(connections, connectionId, environmentId);
  if (found && !hasEnded(found)) return found;
  connections.abandonAllocation(connectionId, requestId);
  request.renew();
  return make();

  async function make(): Promise<RemoteEnvironment> {
    const environment = await request.allocate(request.current().requestId);
    request.keep(environment.id);
    return environment;
  }
}

export interface WaitCodes {
  readonly ended: string | ((environment: RemoteEnvironment) => string);
  readonly late: string;
}

/** `read` also fails when nobody waits any more. */
export async function untilWorking(
  environment: RemoteEnvironment,
  read: () => Promise<RemoteEnvironment>,
  { ended, late }: WaitCodes,
): Promise<RemoteEnvironment> {
  const deadline = performance.now() + ENVIRONMENT_READY_WAIT_MS;
  let current = environment;
  while (!isWorking(current)) {
    if (hasEnded(current)) {
      throw new VerdalError(typeof ended === 'string' ? ended : ended(current));
    }
    if (performance.now() > deadline) throw new VerdalError(late);
    await pause(ENVIRONMENT_POLL_MS);
    current = await read();
  }
  return current;
}

/** After a crash of the server the session is still there, in a generation that no chat works with. */
export function followGeneration(
  state: RemoteAgentJournal,
  chat: ChatRecord,
  { generation }: Pick<RemoteEnvironment, 'generation'>,
): void {
  const binding = state.bindings.get(chat.id);
  if (!binding || generation <= binding.generation) return;
  state.bindChat(chat, { ...binding, generation });
}

/** It counts that the environment runs no more, also when only the answer was lost. */
export async function endEnvironment(
  connections: EnvironmentStops,
  connectionId: string,
  { id, generation }: Pick<RemoteEnvironment, 'id' | 'generation'>,
): Promise<void> {
  try {
    await connections.stopEnvironment(connectionId, id, generation);
  } catch (error) {
    const now = await connections.environment(connectionId, id).catch(() => null);
    if (now?.status !== 'stopped' && now?.status !== 'stopping') throw error;
  }
}

/** The copy that an unfinished resumption of the chat has made, if any. */
export async function endResumeDestination(
  { state, connections }: { state: RemoteAgentJournal; connections: EnvironmentStops },
  { chatId, connectionId }: Pick<RemoteBinding, 'chatId' | 'connectionId'>,
): Promise<void> {
  const destinationId = state.resumeIntents.get(chatId)?.destinationId;
  if (destinationId === undefined) return;
  const destination = await environmentIn(connections, connectionId, destinationId);
  if (!destination || destination.status === 'stopped' || destination.status === 'stopping') return;
  await endEnvironment(connections, connectionId, destination);
}

/** For the cloud, which works only within a budget; other servers take none. */
export function cloudOptionsFor(
  { connections }: Pick<LifecycleServices, 'connections'>,
  settings: TaskSettings,
  taskScopeId: () => string | undefined,
): CloudOptions | undefined {
  const target = remoteTargetOf(settings);
  if (connections.get(target.connectionId).kind !== 'cloud') return undefined;
  const scope = taskScopeId();
  const { cloudBudgetMicros: taskMicros, cloudDailyBudgetMicros, preparedImageId } = target;
  if (!taskMicros || scope === undefined) {
    throw new VerdalError('remote-cloud-budget-review-required');
  }
  return { taskScopeId: scope, taskMicros, dailyMicros: cloudDailyBudgetMicros, preparedImageId };
}
