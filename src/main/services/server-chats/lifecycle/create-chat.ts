/** Makes a chat on a server: its environment where the server has some, its session, its record. */
import { randomBytes } from 'node:crypto';
import type { OpencodeClient, Session } from '@opencode-ai/sdk/v2/client';
import { chatIdForRequest } from '../../../../domain/chats/chat-ids.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isUntitled, UNTITLED_CHAT } from '../../../../domain/chats/chat-titles.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import {
  MANAGED_WORKSPACE_DIRECTORY,
  serverModelFor,
} from '../../../../domain/servers/server-tasks.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { equal } from '../../../../shared/unknown-values.ts';
import { answered } from '../engine-answers.ts';
import type { CreateIntent } from '../journal-records.ts';
import {
  cloudOptionsFor,
  engineOf,
  newRequestId,
  type RemoteTarget,
  remoteTargetOf,
  requestedEnvironment,
  untilWorking,
} from './environments.ts';
import type { LifecycleServices, SessionRules } from './lifecycle-services.ts';

/** The engine tells of its newest hundred unless it is asked for more. */
const SESSIONS_MAX = 10_000;

interface Creation {
  /** By which the same request is known when it comes again. */
  readonly key: string;
  readonly settings: TaskSettings;
  readonly target: RemoteTarget;
  readonly assertConnected: () => void;
}

/**
 * Asked again with the same key, it goes on where an earlier attempt broke off: what that one has
 * made on the server is found again.
 */
export async function createBoundChat(
  services: LifecycleServices,
  asked: TaskSettings,
  key: string,
  startRequestId?: string | null,
): Promise<ChatRecord> {
  const { state, connections, authority, observation, emit } = services;
  const { connectionId } = remoteTargetOf(asked);
  const assertConnected = authority.connectionFence(connectionId);
  const isRepeated = state.createIntents.has(key);
  if (!isRepeated) keepIntent(services, key, { connectionId, requestId: newRequestId('create_') });
  const settings = (await services.prepareProject?.(asked, requestOf(services, key))) ?? asked;
  assertConnected();
  const target = remoteTargetOf(settings);
  if (target.connectionId !== connectionId) throw new VerdalError('remote-target-required');
  await assertOffered(services, settings, target);
  assertConnected();

  const creation = { key, settings, target, assertConnected };
  const environment = await environmentFor(services, creation);
  const { directory, cloudTaskScopeId } = target;
  const generation = environment?.generation ?? 1;
  const { v2 } = await engineOf(services, target, environment);
  const requestId = requestOf(services, key);
  const rules = services.policy(settings);
  const earlier = isRepeated ? await earlierSession(services, v2, directory, requestId) : undefined;
  assertConnected();
  const session = earlier ?? (await newSession(v2, directory, requestId, rules));
  assertConnected();
  await assertOurs(v2, session, directory, rules);

  const own = { ...target, ...(environment && { environmentId: environment.id }) };
  const chat = newChat({ ...settings, executionTarget: own, folders: [] }, session.title, {
    startRequestId,
    settingsDigest: key,
  });
  const isCloud = connections.get(connectionId).kind === 'cloud';
  const binding = {
    chatId: chat.id,
    connectionId,
    sessionId: session.id,
    directory,
    environmentId: environment?.id ?? null,
    generation,
    ...(isCloud && cloudTaskScopeId !== undefined && { taskScopeId: cloudTaskScopeId }),
  };
  state.bindChat(chat, binding, {
    kind: 'create',
    key,
    finalize: () => connections.completeAllocation(connectionId, requestId),
  });
  observation.watch(chat.id);
  emit({ type: 'chat.updated', chat });
  return chat;
}

/** Whether the server can run the task as its settings want it. */
async function assertOffered(
  { connections, authority }: LifecycleServices,
  { network, isolation, folders, modelId }: TaskSettings,
  { connectionId, directory }: RemoteTarget,
): Promise<void> {
  authority.ready(connectionId);
  if (network.mode !== 'full') throw new VerdalError('remote-network-policy-unavailable');
  if (connections.get(connectionId).kind === 'opencode' && isolation !== 'none') {
    throw new VerdalError('remote-isolation-policy-unavailable');
  }
  if (folders.length > 0) throw new VerdalError('remote-local-folder-grants-unavailable');
  const models = await connections.models(connectionId, directory);
  if (!serverModelFor(models, modelId)) throw new VerdalError('remote-model-unavailable');
}

/** None on a server that is connected directly. */
async function environmentFor(
  services: LifecycleServices,
  { key, settings, target, assertConnected }: Creation,
): Promise<RemoteEnvironment | undefined> {
  const { state, connections } = services;
  const { connectionId, projectId, directory, environmentId: named } = target;
  const { kind } = connections.get(connectionId);
  if (kind === 'opencode') {
    if (projectId === undefined && named === undefined) return undefined;
    throw new VerdalError('remote-direct-target-has-management-scope');
  }
  const allocated = state.createIntents.get(key)?.environmentId;
  if (kind === 'cloud' && named !== undefined && named !== allocated) {
    throw new VerdalError('remote-cloud-new-task-requires-new-environment');
  }
  if (projectId === undefined || directory !== MANAGED_WORKSPACE_DIRECTORY) {
    throw new VerdalError('remote-managed-project-required');
  }
  const read = async (id: string) => {
    const environment = await connections.environment(connectionId, id);
    assertConnected();
    if (environment.projectId === projectId) return environment;
    throw new VerdalError('remote-environment-project-mismatch');
  };
  const found =
    named !== undefined && named !== allocated
      ? await read(named)
      : await requestedEnvironment(services, {
          connectionId,
          current() {
            const intent = state.createIntents.get(key);
            return { requestId: requestOf(services, key), environmentId: intent?.environmentId };
          },
          async allocate(requestId) {
            const options = cloudOptionsFor(services, settings, () => target.cloudTaskScopeId);
            const made = await connections.allocate(
              connectionId,
              projectId,
              requestId,
              undefined,
              options,
            );
            assertConnected();
            return made;
          },
          keep(environmentId) {
            const requestId = requestOf(services, key);
            keepIntent(services, key, { connectionId, requestId, environmentId });
          },
          renew: () =>
            keepIntent(services, key, { connectionId, requestId: newRequestId('create_') }),
        });
  const ready = await untilWorking(found, () => read(found.id), {
    ended: ({ status }) => `remote-environment-${status}`,
    late: 'remote-environment-queued-retry-after-ready',
  });
  if (ready.projectId !== projectId) throw new VerdalError('remote-environment-project-mismatch');
  if (kind === 'cloud' && ready.taskScopeId !== target.cloudTaskScopeId) {
    throw new VerdalError('remote-cloud-task-scope-mismatch');
  }
  return ready;
}

/**
 * The one that an earlier attempt has made, unless somebody has found it on the server and works in it
 * since. Its forks say the same of themselves, and are younger.
 */
async function earlierSession(
  { state }: LifecycleServices,
  client: OpencodeClient,
  directory: string,
  requestId: string,
): Promise<Session | undefined> {
  const listed = await answered(
    client.session.list({ directory, roots: true, limit: SESSIONS_MAX }),
    'remote-session-discovery-failed',
  );
  const bound = new Set([...state.bindings.values()].map(({ sessionId }) => sessionId));
  return listed
    .filter(
      ({ id, title, directory: its, metadata }) =>
        its === directory &&
        metadata?.tarnCreateRequest === requestId &&
        title === UNTITLED_CHAT &&
        !bound.has(id),
    )
    .toSorted((a, b) => a.time.created - b.time.created)[0];
}

function newSession(
  client: OpencodeClient,
  directory: string,
  requestId: string,
  rules: SessionRules,
): Promise<Session> {
  const metadata = { tarnCreateRequest: requestId };
  const permission = [...rules];
  const session = client.session.create({ directory, title: UNTITLED_CHAT, permission, metadata });
  return answered(session, 'remote-session-create-failed');
}

/** A session that may do something else than the task is not used at all. */
async function assertOurs(
  client: OpencodeClient,
  { id: sessionID, directory: its, permission = [] }: Session,
  directory: string,
  rules: SessionRules,
): Promise<void> {
  if (its !== directory) throw new VerdalError('remote-session-directory-mismatch');
  if (equal(permission, rules)) return;
  await client.session.delete({ sessionID, directory }).catch(() => {});
  throw new VerdalError('remote-session-policy-not-confirmed');
}

function newChat(
  settings: TaskSettings,
  title: string,
  {
    startRequestId,
    settingsDigest,
  }: { startRequestId?: string | null | undefined; settingsDigest: string },
): ChatRecord {
  const now = Date.now();
  const id = chatIdForRequest(startRequestId);
  return {
    id: id ?? newServerChatId(),
    title,
    titleLabel: isUntitled(title) ? { kind: 'untitled' } : null,
    createdAt: now,
    updatedAt: now,
    ...(id !== null && { creationRequest: { id, settingsDigest } }),
    pinned: false,
    folder: settings.projectPath ?? null,
    status: 'idle',
    settings,
    cost: 0,
    remotePolicy: 'verified',
  };
}

export function newServerChatId(): string {
  return `remote_${randomBytes(10).toString('hex')}`;
}

function requestOf({ state }: LifecycleServices, key: string): string {
  const intent = state.createIntents.get(key);
  // The user has removed the server meanwhile.
  if (!intent) throw new VerdalError('remote-operation-cancelled');
  return intent.requestId;
}

function keepIntent({ state }: LifecycleServices, key: string, intent: CreateIntent): void {
  state.createIntents.set(key, intent);
  state.save();
}
