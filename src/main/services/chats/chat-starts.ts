/** Starts each chat with its first message once, however often a window asks for it. */
import type { ChatRecord, MessageRecord, UserMessage } from '../../../domain/chat-records.ts';
import type { TaskSettings } from '../../../domain/task-settings.ts';
import type { Store } from '../store/store.ts';

/** How a start was called off while it was under way. */
export type StartCancellation = 'stop' | 'remove' | 'purge';

export interface ChatStartRequest {
  /** The window's name for the attempt; the new chat takes it as its own id. */
  readonly requestId: string;
  readonly settings: TaskSettings;
  /** Stands in the feed until the engine's own copy of it does. */
  readonly message: UserMessage;
}

export interface ChatStartSteps {
  /** Gives the same chat when it is asked again with the request id. */
  readonly create: () => ChatRecord | Promise<ChatRecord>;
  /**
   * Ends when the agent has taken the message; false: it has not, and never will. Once the message is
   * taken this must not fail for another reason: a start that failed may be made again.
   */
  readonly send: (chat: ChatRecord) => Promise<boolean>;
  /** Takes back a chat whose start was called off while it was created. */
  readonly cancel: (chat: ChatRecord, mode: StartCancellation) => void | Promise<void>;
}

export class ChatStarts {
  constructor(_store: Store) {}

  start(_request: ChatStartRequest, _steps: ChatStartSteps): Promise<ChatRecord> {
    throw new Error('not built yet');
  }

  /** True: a start was under way, or is not to be repeated, and this is on record. */
  cancel(_chatId: string, _mode: StartCancellation = 'stop'): boolean {
    throw new Error('not built yet');
  }

  /** Throws "chat-start-cancelled" once the start was called off; to be asked after every wait. */
  assertActive(_requestId: string): void {
    throw new Error('not built yet');
  }

  /** The feed with the first message that is still on its way. `broadcast`: every window gets it. */
  messages(
    _chatId: string,
    _feed: readonly MessageRecord[],
    _broadcast = false,
  ): readonly MessageRecord[] {
    throw new Error('not built yet');
  }

  /** Whether a change of a user's message has to reach the windows as a whole feed. */
  needsHistoryMerge(_chatId: string): boolean {
    throw new Error('not built yet');
  }

  /** The chat is gone, and with it what it showed. */
  forgetHistory(_chatId: string): void {
    throw new Error('not built yet');
  }

  /** Lets go of what old starts no longer need; once at every start of the application. */
  sweep(): void {
    throw new Error('not built yet');
  }
}
