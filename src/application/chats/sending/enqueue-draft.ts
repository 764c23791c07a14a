/** The way of a message into the queue of a chat that works. The feed shows nothing of it. */
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isOutcomeUnknown } from '../../../domain/ports/port-errors.ts';
import type { AppStore } from '../../app/app-store.ts';
import { chatById } from '../stored-chats.ts';
import { giveBack, type Outgoing, type SendingDeps } from './outgoing.ts';

/** Answers whether it is queued. The chat may only look as if it worked: its start is waited for. */
export function enqueueBehindOthers(core: SendingDeps, outgoing: Outgoing): Promise<boolean> {
  return enqueueDraft(core, outgoing, async () => {
    await core.creation.ready(outgoing.chatId, { recover: true });
    await earlierArrived(core.store, outgoing);
  });
}

export async function enqueueDraft(
  core: SendingDeps,
  outgoing: Outgoing,
  waitForChat?: () => Promise<void>,
): Promise<boolean> {
  const { chatId, draft, dispatch, now } = outgoing;
  let hasLeft = false;
  try {
    await waitForChat?.();
    if (!dispatch.valid()) {
      giveBack(core, outgoing);
      return false;
    }
    hasLeft = true;
    const item = await core.ports.agent.enqueue(chatId, draft.text, draft.attachments);
    if (now && dispatch.valid()) await core.sendQueuedNow(chatId, item.id);
    return true;
  } catch (error) {
    if (dispatch.valid()) core.toasts.report(error);
    if (!hasLeft || !isOutcomeUnknown(error)) giveBack(core, outgoing);
    return false;
  }
}

/** A host that takes the chat for idle would send this message ahead of one that is on its way. */
async function earlierArrived(store: AppStore, { chatId, dispatch }: Outgoing): Promise<void> {
  const hostWorks = () => isBusy(chatById(store.getAuthoritative(), chatId)?.status ?? 'idle');
  if (hostWorks()) return;
  const { promise: begun, resolve } = Promise.withResolvers<unknown>();
  const unsubscribe = store.select(hostWorks, resolve);
  await Promise.race([begun, dispatch.earlier]);
  unsubscribe();
}
