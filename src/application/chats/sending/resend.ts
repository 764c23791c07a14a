/** Sends a message of the feed once more. It is also the user's way out of a send that is in doubt. */
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isUserText } from '../../../domain/chats/message-history.ts';
import { undeletedChat } from '../stored-chats.ts';
import type { DispatchIntent } from './dispatches.ts';
import type { SendingDeps } from './outgoing.ts';
import { dispatched, sendMessage } from './send-message.ts';
import { isSentMessageId } from './sent-messages.ts';

export async function resend(core: SendingDeps, chatId: string, messageId: string): Promise<void> {
  const { dispatches } = core;
  // A second click comes before the host has told that it works.
  if (dispatches.disposed || dispatches.isOpen(chatId)) return;
  if (isSentMessageId(messageId)) await resendInDoubt(core, chatId, messageId);
  else await resendRecord(core, chatId, messageId);
}

function resendRecord(core: SendingDeps, chatId: string, messageId: string): Promise<unknown> {
  return dispatched(core, chatId, () => core.ports.agent.resend(chatId, messageId));
}

/** The host knows the message by another id, or not at all: it is asked before anything is sent. */
async function resendInDoubt(core: SendingDeps, chatId: string, sentId: string): Promise<void> {
  const { store, history, dispatches, toasts } = core;
  const feed = () => store.get().messages[chatId] ?? [];
  const shown = feed()
    .filter(isUserText)
    .find(({ id }) => id === sentId);
  if (!shown) return;
  const dispatch = dispatches.open(chatId);
  const isAtRest = await toasts.guarded(isKnownToRest(core, chatId, dispatch), false);
  dispatch.close();
  if (!isAtRest) return;
  const last = feed().at(-1);
  if (history.dropSent(chatId, sentId)) {
    await sendMessage(core, shown, { targetChatId: chatId, keepTyped: true });
  } else if (last?.role === 'user' && last.text === shown.text) {
    await resendRecord(core, chatId, last.id);
  }
}

/** Brings the chat up to date. False when that failed, or the agent works after all. */
async function isKnownToRest(
  { store, creation, history }: SendingDeps,
  chatId: string,
  dispatch: DispatchIntent,
): Promise<boolean> {
  // A start that was stopped in vain is still open, and it carries the same words.
  creation.clearCancellation(chatId);
  await creation.ready(chatId, { recover: true });
  if (creation.isReported(chatId)) await history.load(chatId, { again: true });
  const state = store.get();
  const chat = undeletedChat(state, chatId);
  if (!chat || !dispatch.valid()) return false;
  return !isBusy(chat.status) && !(chatId in state.messageErrors);
}
