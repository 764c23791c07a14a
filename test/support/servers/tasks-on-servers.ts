/** Tasks on servers, given to the main process as the windows would do it. */
import { expect, onTestFinished } from 'vitest';
import type { ChatRecord, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import type { MessageQueue } from '../../../src/domain/chats/message-queue.ts';
import type { StreamEvent } from '../../../src/domain/ports/port-events.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import type { TerminalEvent } from '../../../src/domain/terminals/terminal-tab.ts';
import type { Core } from '../../../src/main/core/core.ts';
import { createCore } from '../../../src/main/core/create-core.ts';
import type { ShellPlatform } from '../../../src/main/core/shell-platform.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../patience.ts';
import { temporaryFolder } from '../temporary-folder.ts';
import { testPlatform } from '../test-platform.ts';
import { trust } from './trust.ts';

export const PATIENCE = { timeout: PATIENCE_MS };
const MODEL = STAND_IN_MODELS[0]?.id ?? '';

export const FILE_MADE = [
  [{ call: 'bash', with: { command: 'touch made.txt', description: 'Makes a file' } }],
  [{ say: 'The file is there.' }],
];
export const NEVER_ENDS = [{ say: 'This takes ' }, { pause: 10 * 60_000 }];

export const GROWING = { type: 'text', markdown: expect.stringContaining('This takes') };

/** Gives the chat in which the agent has asked for leave, got it, and ended. */
export async function makeFile(
  profile: SignedIn,
  connectionId: string,
  more: Partial<TaskSettings> = {},
): Promise<string> {
  const { call, chatOf, feedOf } = profile;
  const { id } = await startTask(profile, connectionId, 'Make a file', more);
  const card = () => partsOf(feedOf(id)).find(part => part.type === 'permission');
  await expect.poll(card, PATIENCE).toMatchObject({ detail: 'touch made.txt' });
  const asking = { status: 'awaiting', remotePolicy: 'verified' };
  await expect.poll(() => chatOf(id), PATIENCE).toMatchObject(asking);
  await call('agent.answerPermission', id, card()?.id, 'once', '');
  await expect.poll(() => chatOf(id)?.status, PATIENCE).toBe('done');
  const last = () => partsOf(feedOf(id)).at(-1);
  await expect.poll(last, PATIENCE).toMatchObject({ markdown: 'The file is there.' });
  return id;
}

export async function startTask(
  { call }: SignedIn,
  connectionId: string,
  text: string,
  more: Partial<TaskSettings> = {},
): Promise<ChatRecord> {
  const settings: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: MODEL,
    approvals: 'always',
    ...more,
    executionTarget: await call('remote.defaultTarget', connectionId),
  };
  const requestId = `chat_req_${'0a'.repeat(16)}`;
  return call('agent.startChat', settings, text, [], requestId);
}

export function partsOf(feed: readonly MessageRecord[]): readonly MessagePart[] {
  return feed.flatMap(message => (message.role === 'assistant' ? message.parts : []));
}

export type SignedIn = Awaited<ReturnType<typeof signedIn>>;

export async function signedIn(script: ModelScript, desktop: Partial<ShellPlatform> = {}) {
  const router = await startStandInRouter({ folder: temporaryFolder(), script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  trust(await router.certificate());
  const chats = new Map<string, ChatRecord>();
  const queues = new Map<string, MessageQueue>();
  const feeds = new Map<string, readonly MessageRecord[]>();
  const output: TerminalEvent[] = [];
  const { platform } = testPlatform({
    openExternal: async page => void (await router.authorize(page)),
    emit: event => hear(event),
    ...desktop,
  });
  const core: Core = await createCore(platform);
  const call = async <T>(method: string, ...args: readonly unknown[]) =>
    (await core.dispatch(method, args)) as T;
  await call('auth.signIn', router.secureUrl);
  return {
    platform,
    core,
    router,
    call,
    /** As the windows are told, without asking. */
    chatOf: (id: string) => chats.get(id),
    feedOf: (id: string) => feeds.get(id) ?? [],
    queueOf: (id: string) => queues.get(id),
    printed: (id: string) =>
      output.map(told => (told.type === 'data' && told.id === id ? told.data : '')).join(''),
  };

  function hear(told: StreamEvent): void {
    if (told.port === 'terminal') output.push(told.event);
    if (told.port !== 'agent') return;
    const { event } = told;
    if (event.type === 'chat.updated') chats.set(event.chat.id, event.chat);
    if (event.type === 'queue.updated') queues.set(event.chatId, event.queue);
    if (event.type === 'messages.reset') feeds.set(event.chatId, event.messages);
    if (event.type !== 'message.updated') return;
    const { chatId, message } = event;
    const before = feeds.get(chatId) ?? [];
    const isKnown = before.some(({ id }) => id === message.id);
    const after = before.map(other => (other.id === message.id ? message : other));
    feeds.set(chatId, isKnown ? after : [...before, message]);
  }
}
