/** What agents and their chats report while they work. */
import type { ChatRecord, MessageRecord, SubagentRecord } from '../chats/chat-records.ts';
import type { MessageQueue } from '../chats/message-queue.ts';

/** A model request of a chat that is tried again after trouble with the network. */
export interface ChatNetworkRetry {
  readonly attempt: number;
  /** Missing when the engine tries again by itself: it names no limit. */
  readonly of?: number;
}

/** How far a change of settings has come that restarts a chat's environment. */
export type ReconfiguringPhase = 'stopping' | 'starting' | 'resuming';

export type AgentEvent =
  | { readonly type: 'chats.reset'; readonly chats: readonly ChatRecord[] }
  | { readonly type: 'chat.updated'; readonly chat: ChatRecord }
  | { readonly type: 'chat.removed'; readonly chatId: string }
  | {
      readonly type: 'messages.reset';
      readonly chatId: string;
      readonly messages: readonly MessageRecord[];
    }
  | { readonly type: 'message.updated'; readonly chatId: string; readonly message: MessageRecord }
  | { readonly type: 'queue.updated'; readonly chatId: string; readonly queue: MessageQueue }
  | {
      readonly type: 'subagent.updated';
      readonly chatId: string;
      readonly subagent: SubagentRecord;
    }
  | {
      readonly type: 'chat.network';
      readonly chatId: string;
      readonly retry: ChatNetworkRetry | null;
    }
  | {
      readonly type: 'chat.reconfiguring';
      readonly chatId: string;
      readonly phase: ReconfiguringPhase | null;
    }
  | { readonly type: 'preview.opened'; readonly chatId: string; readonly url: string };
