import { APP_NOTE } from '../../../../domain/agent/agent-notes.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { serverModelFor } from '../../../../domain/servers/server-tasks.ts';
import { replyTo } from '../engine-answers.ts';
import type { TurnServices } from './turn-services.ts';

/** Tells an idle agent something without asking for an answer. False: it has to hear it otherwise. */
export async function appNotice(
  services: TurnServices,
  chatId: string,
  text: string,
): Promise<boolean> {
  const { state, store, authority, connections, projectFiles, observation } = services;
  /** With any message the engine lets go of what an undo took back, and the user may want it again. */
  const isFree = () => {
    const chat = store.getChat(chatId);
    return chat !== null && isListed(chat) && !chat.revertedFrom && !services.busy(chatId);
  };
  if (!isFree()) return false;
  const { chat, binding, client } = await authority.context(chatId);
  const { connectionId, directory, environmentId, sessionId: sessionID } = binding;
  // An environment takes messages only through its queue.
  if (environmentId !== null) return false;
  if (projectFiles) {
    if (state.projectLeases.has(chatId)) return false;
    if (!(await projectFiles.status(connectionId, directory)).available) return false;
  }
  const models = await connections.models(connectionId, directory);
  const model = serverModelFor(models, services.selectedModelId(chat.settings));
  authority.assertCurrent(binding);
  if (!isFree()) return false;
  const { error } = await replyTo(
    client.v2.session.promptAsync({
      sessionID,
      directory,
      noReply: true,
      ...(model && { model: { providerID: model.providerId, modelID: model.modelId } }),
      parts: [{ type: 'text', synthetic: true, text: `${APP_NOTE} ${text}` }],
    }),
  );
  if (error !== undefined) return false;
  observation.queueRefresh(chatId);
  return true;
}
