/** Makes a chat of a session that is already on a server. */
import type { Session } from '@opencode-ai/sdk/v2/client';
import type { ChatRecord, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../../../domain/servers/server-tasks.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { SCHEDULE_MARKER } from '../agent-protocol.ts';
import { answered } from '../engine-answers.ts';
import type { RemoteBinding } from '../journal-records.ts';
import { newServerChatId } from './create-chat.ts';
import {
  engineOf,
  followGeneration,
  isWorking,
  type RemoteTarget,
  remoteTargetOf,
} from './environments.ts';
import type { LifecycleServices } from './lifecycle-services.ts';

export interface Attachment {
  readonly sessionId: string;
  /** Whether the chat is followed from now on, also when nothing happens in it. */
  readonly observe: boolean;
  /** False once nobody wants the chat any more. */
  readonly current: () => boolean;
  /** For the session of a scheduled run, which has none that says anything. */
  readonly title?: string | undefined;
}

/** The session's chat: the one that is there, or a new one. */
export async function attachBoundSession(
  services: LifecycleServices,
  asked: TaskSettings,
  { sessionId, observe, current, title }: Attachment,
): Promise<ChatRecord> {
  const { state, authority, emit } = services;
  if (!remoteIdSchema.safeParse(sessionId).success) throw new VerdalError('invalid-session-id');
  const target = remoteTargetOf(asked);
  const { connectionId, directory } = target;
  const settings = withOwnProject(services, asked, target);
  const assertWanted = () => {
    authority.ready(connectionId);
    if (!current() || services.closed()) throw new VerdalError('remote-operation-cancelled');
  };
  assertWanted();
  const environment = await environmentOf(services, target);
  assertWanted();
  const known = boundChat(services, target, sessionId);
  if (known) {
    if (environment) followGeneration(state, known, environment);
    if (title !== undefined) services.nameRun(known.id, title);
    return authority.chat(known.id);
  }

  const generation = environment?.generation ?? 1;
  const clients = () => engineOf(services, target, environment);
  const { v2, fetch } = await clients();
  const session = await answered(
    v2.session.get({ sessionID: sessionId, directory }),
    'remote-session-unavailable',
  );
  assertWanted();
  // Connected anew, the server may be another one.
  if ((await clients()).fetch !== fetch) throw new VerdalError('remote-operation-cancelled');
  assertWanted();
  if (session.id !== sessionId || session.directory !== directory) {
    throw new VerdalError('remote-session-directory-mismatch');
  }

  const taskScopeId = environment?.taskScopeId;
  const own = { ...target, ...(taskScopeId !== undefined && { cloudTaskScopeId: taskScopeId }) };
  const chat = attachedChat(session, { ...settings, executionTarget: own, folders: [] }, title);
  const binding: RemoteBinding = {
    chatId: chat.id,
    connectionId,
    sessionId,
    directory,
    environmentId: environment?.id ?? null,
    generation,
    ...(taskScopeId !== undefined && { taskScopeId }),
  };
  state.bindChat(chat, binding);
  emit({ type: 'chat.updated', chat });
  followModel(services, chat.id, await firstFeed(services, chat.id, observe));
  return authority.chat(chat.id);
}

/** Callers know of projects only what a window tells them. */
function withOwnProject(
  { projectIdentity, projectGroup }: LifecycleServices,
  settings: TaskSettings,
  { connectionId, directory }: RemoteTarget,
): TaskSettings {
  if (!projectIdentity) return settings;
  const { projectPath: _, projectId: given, ...others } = settings;
  const projectPath = projectIdentity(connectionId, directory);
  const group = projectGroup?.(connectionId, directory);
  const projectId = group === undefined && given === null ? null : group;
  return {
    ...others,
    ...(projectPath !== undefined && { projectPath }),
    ...(projectId !== undefined && { projectId }),
  };
}

async function environmentOf(
  { connections }: LifecycleServices,
  { connectionId, directory, environmentId, projectId }: RemoteTarget,
): Promise<RemoteEnvironment | undefined> {
  const { kind } = connections.get(connectionId);
  if (kind === 'opencode') return undefined;
  const isScoped = projectId !== undefined && directory === MANAGED_WORKSPACE_DIRECTORY;
  if (environmentId === undefined || !isScoped) {
    throw new VerdalError('remote-managed-scope-required');
  }
  const environment = await connections.environment(connectionId, environmentId);
  if (environment.projectId !== projectId || !isWorking(environment)) {
    throw new VerdalError('remote-environment-not-ready');
  }
  if (kind === 'cloud' && environment.taskScopeId === undefined) {
    throw new VerdalError('remote-cloud-task-scope-unavailable');
  }
  return environment;
}

function boundChat(
  { state, store }: LifecycleServices,
  { connectionId, directory, environmentId }: RemoteTarget,
  sessionId: string,
): ChatRecord | undefined {
  const chats = [...state.bindings.values()]
    .filter(
      binding =>
        binding.connectionId === connectionId &&
        binding.directory === directory &&
        binding.environmentId === (environmentId ?? null) &&
        binding.sessionId === sessionId,
    )
    .map(({ chatId }) => store.getChat(chatId));
  return chats.find(chat => chat !== null) ?? undefined;
}

function attachedChat(
  { title: its, time }: Session,
  settings: TaskSettings,
  title: string | undefined,
): ChatRecord {
  return {
    id: newServerChatId(),
    title: title !== undefined && SCHEDULE_MARKER.test(its) ? title : its,
    createdAt: time.created,
    updatedAt: time.updated,
    pinned: false,
    folder: settings.projectPath ?? null,
    status: 'idle',
    settings,
    cost: 0,
    remotePolicy: 'server',
  };
}

/** The chat is there whatever becomes of this: a later read brings its messages. */
async function firstFeed(
  services: LifecycleServices,
  chatId: string,
  observe: boolean,
): Promise<readonly MessageRecord[]> {
  try {
    const feed = await services.messages(chatId, observe);
    if (!observe && services.busy(chatId)) services.observation.watch(chatId);
    return feed;
  } catch (error) {
    services.log(`remote: ${chatId}: not read after it was attached: ${messageOf(error)}`);
    return [];
  }
}

/** The chat goes on with the model that has worked in the session. */
function followModel(
  { store, patch }: LifecycleServices,
  chatId: string,
  feed: readonly MessageRecord[],
): void {
  const chat = store.getChat(chatId);
  const last = feed.findLast(message => message.role === 'assistant' && message.modelId !== '');
  if (!chat || last?.role !== 'assistant') return;
  const [provider, ...rest] = chat.settings.modelId.split('/');
  const isFull = last.modelId.includes('/') || rest.length === 0;
  const modelId = isFull ? last.modelId : `${provider}/${last.modelId}`;
  if (modelId !== chat.settings.modelId) patch(chatId, { settings: { ...chat.settings, modelId } });
}
