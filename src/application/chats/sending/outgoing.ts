/** What the ways of a message to the host have in common. */
import type { ControllerDeps } from '../../app/controller-deps.ts';
import type { ChatCreation } from '../chat-creation.ts';
import type { Draft } from '../draft-store.ts';
import { undeletedChat } from '../stored-chats.ts';
import type { Dispatches, DispatchIntent } from './dispatches.ts';

export interface SendingDeps
  extends Pick<
    ControllerDeps,
    'store' | 'ports' | 'toasts' | 'history' | 'drafts' | 'flushSettings' | 'reloadProjectHomes'
  > {
  readonly creation: ChatCreation;
  readonly dispatches: Dispatches;
  sendQueuedNow(chatId: string, messageId: string): Promise<unknown>;
}

export interface SendOptions {
  /** The message is not the composer's: its draft is neither cleared nor filled. */
  readonly preserveDraft?: boolean;
  /** The composer is not cleared, but gets the message should it fail: nothing else holds it. */
  readonly keepTyped?: boolean;
  /** In place of the active chat. */
  readonly targetChatId?: string;
  /** Ahead of the queue, if the agent works. */
  readonly now?: boolean;
}

/** One message on its way to one chat. */
export interface Outgoing extends SendOptions {
  readonly chatId: string;
  readonly draft: Draft;
  readonly dispatch: DispatchIntent;
}

/** Puts a message that went nowhere into the composer again, if its chat still has one. */
export function giveBack(
  { store, drafts, dispatches }: SendingDeps,
  { chatId, draft, preserveDraft }: Outgoing,
): void {
  if (preserveDraft || dispatches.disposed || !undeletedChat(store.get(), chatId)) return;
  drafts.restore(chatId, draft);
}
