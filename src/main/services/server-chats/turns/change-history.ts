/**
 * Sums up a conversation, or takes it back and forward again with its files. In a project of a server
 * that is connected directly other tasks may work too: there the server itself keeps them apart.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { serverModelFor } from '../../../../domain/servers/server-tasks.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import { answered } from '../engine-answers.ts';
import type { HistoryChange, TurnServices } from './turn-services.ts';

const LOOKS_MAX = 20;
const LOOK_AGAIN_MS = 250;

export async function compact(services: TurnServices, chatId: string): Promise<void> {
  const { authority, connections, patch, refreshAfterMutation } = services;
  await assertIdle(services, chatId);
  const context = await authority.context(chatId);
  const { connectionId, directory, sessionId } = context.binding;
  const models = await connections.models(connectionId, directory);
  const model = serverModelFor(models, services.selectedModelId(context.chat.settings));
  if (!model) throw new VerdalError('remote-model-unavailable');
  assertUnchanged(services, context);
  const { providerId, modelId } = model;
  await change(services, context, { kind: 'compact', sessionId, providerId, modelId });
  // The engine has let go of what an undo took back.
  if (context.chat.revertedFrom) patch(chatId, { revertedFrom: null });
  await refreshAfterMutation(chatId);
}

export async function revert(
  services: TurnServices,
  chatId: string,
  messageId: string,
): Promise<void> {
  const { authority, patch, refreshAfterMutation } = services;
  await assertIdle(services, chatId);
  const context = await authority.context(chatId);
  assertRequest(await services.messages(chatId), messageId);
  assertUnchanged(services, context);
  const { sessionId } = context.binding;
  await change(services, context, { kind: 'revert', sessionId, messageId });
  patch(chatId, { revertedFrom: messageId });
  await refreshAfterMutation(chatId);
}

export async function unrevert(services: TurnServices, chatId: string): Promise<void> {
  const { authority, patch, refreshAfterMutation } = services;
  await assertIdle(services, chatId);
  const context = await authority.context(chatId);
  const { sessionId } = context.binding;
  await change(services, context, { kind: 'unrevert', sessionId });
  patch(chatId, { revertedFrom: null });
  await refreshAfterMutation(chatId);
}

/** Fails unless the message is one of the user's. */
export function assertRequest(feed: readonly MessageRecord[], messageId: string): void {
  if (feed.some(({ id, role }) => id === messageId && role === 'user')) return;
  throw new VerdalError('unknown-remote-message');
}

/**
 * What waited in the queue of an environment may be done since that was last read. The server sees a
 * moment later than the user that an answer has ended.
 */
async function assertIdle(services: TurnServices, chatId: string): Promise<void> {
  const { authority, busy, outbox } = services;
  if (authority.binding(chatId).environmentId !== null) {
    const isEnding = async () => {
      const { items } = await outbox.refresh(chatId);
      return items.length === 0 && !busy(chatId) && outbox.chatIds().includes(chatId);
    };
    for (let look = 0; look < LOOKS_MAX; look += 1) {
      if (!(await isEnding().catch(() => false))) break;
      await pause(LOOK_AGAIN_MS);
    }
  }
  services.assertIdle(chatId);
}

async function change(
  { projectFiles }: TurnServices,
  context: ServerChatContext,
  wanted: HistoryChange,
): Promise<void> {
  const { connectionId, directory, environmentId } = context.binding;
  if (environmentId !== null) return changeInEnvironment(context, wanted);
  if (!projectFiles) throw new VerdalError('remote-project-mutations-unavailable');
  await projectFiles.mutate(connectionId, directory, wanted);
}

async function changeInEnvironment(
  { client, binding }: ServerChatContext,
  wanted: HistoryChange,
): Promise<void> {
  const { session } = client.v2;
  const place = { sessionID: binding.sessionId, directory: binding.directory };
  const unknown = `remote-${wanted.kind}-outcome-unknown`;
  if (wanted.kind === 'compact') {
    const { providerId: providerID, modelId: modelID } = wanted;
    await answered(session.summarize({ ...place, providerID, modelID }), unknown);
  } else if (wanted.kind === 'unrevert') {
    await answered(session.unrevert(place), unknown);
  } else {
    const { messageId: messageID } = wanted;
    const reverted = await answered(session.revert({ ...place, messageID }), unknown);
    // The engine says yes to a message that it doesn't know, and does nothing.
    if (reverted.revert?.messageID !== messageID) throw new VerdalError('unknown-remote-message');
  }
}

/** A message may have gone out while this waited. */
function assertUnchanged(services: TurnServices, { chat, binding }: ServerChatContext): void {
  services.authority.assertCurrent(binding);
  services.assertIdle(chat.id);
}
