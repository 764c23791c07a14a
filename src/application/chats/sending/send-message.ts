/** Chooses the chat of a message, and its way there. */
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isOutcomeUnknown } from '../../../domain/ports/port-errors.ts';
import { capTaskFolders } from '../../tasks/task-places.ts';
import { type Draft, draftKeyOf } from '../draft-store.ts';
import { chatById, undeletedChat } from '../stored-chats.ts';
import { DirectSend } from './direct-send.ts';
import { enqueueBehindOthers } from './enqueue-draft.ts';
import type { SendingDeps, SendOptions } from './outgoing.ts';
import { sentMessage } from './sent-messages.ts';

/**
 * Never fails. False: the message is not on its way, and the user was told. What the user has called
 * off counts as done, except for a caller who named a chat.
 */
export async function sendMessage(
  core: SendingDeps,
  draft: Draft,
  options: SendOptions = {},
): Promise<boolean> {
  const { store, drafts, creation, dispatches } = core;
  const { targetChatId, preserveDraft, keepTyped } = options;
  const state = store.get();
  const isTargeted = targetChatId !== undefined;
  if (dispatches.disposed || (isTargeted && !undeletedChat(state, targetChatId))) return false;
  const givenId = targetChatId ?? state.activeChatId;
  const chat = chatById(state, givenId);
  const settings = capTaskFolders(chat?.settings ?? state.draftSettings);
  if (!preserveDraft && !keepTyped) drafts.delete(draftKeyOf(givenId));
  const chatId = givenId ?? creation.beginDraft(settings, draft.text);
  const dispatch = dispatches.open(chatId);
  const outgoing = { ...options, chatId, draft, dispatch };
  creation.clearCancellation(chatId);
  try {
    if (chat && isBusy(chat.status)) {
      return (await enqueueBehindOthers(core, outgoing)) && (!isTargeted || dispatch.valid());
    }
    const outcome = await new DirectSend(core, outgoing).run(settings);
    if (outcome === 'failed' || dispatches.disposed) return false;
    return !isTargeted || (outcome !== 'called-off' && dispatch.valid());
  } finally {
    dispatch.close();
  }
}

/** Only for the chat on screen, and only if the end of its environment cut off its last answer. */
export async function continueTask(core: SendingDeps, chatId: string, text: string): Promise<void> {
  const { store, ports, history, dispatches } = core;
  const state = store.get();
  const chat = chatById(state, chatId);
  if (dispatches.disposed || state.activeChatId !== chatId) return;
  if (!chat || isBusy(chat.status) || chat.revertedFrom) return;
  const last = state.messages[chatId]?.at(-1);
  if (last?.role !== 'assistant' || !last.interrupted) return;
  const shown = sentMessage({ text, attachments: [] });
  history.showSent(chatId, shown);
  const mayHaveArrived = await dispatched(core, chatId, () => ports.agent.send(chatId, text, []));
  if (!mayHaveArrived) history.dropSent(chatId, shown.id);
}

/** Makes the call once the settings are saved, unless the chat was stopped. False: nothing arrived. */
export async function dispatched(
  { dispatches, toasts, flushSettings }: SendingDeps,
  chatId: string,
  call: () => Promise<unknown>,
): Promise<boolean> {
  const dispatch = dispatches.open(chatId);
  let hasLeft = false;
  try {
    await flushSettings();
    hasLeft = dispatch.valid();
    return hasLeft && (await call()) !== false;
  } catch (error) {
    toasts.report(error);
    return hasLeft && isOutcomeUnknown(error);
  } finally {
    dispatch.close();
  }
}
