/** What making, forking and resuming the chats of servers needs of the others who work on them. */

import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type { MessageQueue } from '../../../../domain/chats/message-queue.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority } from '../agent-authority.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { SessionRule } from '../prompt/task-policy.ts';

/** What a session may do. */
export type SessionRules = readonly SessionRule[];

export interface LifecycleServices {
  readonly state: RemoteAgentJournal;
  readonly store: Pick<Store, 'getChat'>;
  readonly connections: Pick<
    RemoteConnections,
    | 'get'
    | 'models'
    | 'clients'
    | 'environment'
    | 'environments'
    | 'allocate'
    | 'stopEnvironment'
    | 'completeAllocation'
    | 'abandonAllocation'
  >;
  readonly authority: RemoteAgentAuthority;
  readonly observation: {
    watch(chatId: string): void;
    unwatch(chatId: string): void;
  };
  readonly outbox: {
    reserveControl(chatId: string): number;
    refresh(chatId: string): Promise<MessageQueue>;
    pause(chatId: string, paused: boolean, order?: number): Promise<void>;
  };
  /** Takes the task's local project to the server. The next three are there once projects are. */
  readonly prepareProject?:
    | ((settings: TaskSettings, requestId: string) => Promise<TaskSettings>)
    | undefined;
  /** The local folder of the project that lies there. */
  readonly projectIdentity?:
    | ((connectionId: string, directory: string) => string | undefined)
    | undefined;
  /** Null for a home that belongs to one chat; undefined where no home is known. */
  readonly projectGroup?:
    | ((connectionId: string, directory: string) => string | null | undefined)
    | undefined;
  /** What the task may do, as the session is told. */
  policy(settings: TaskSettings): SessionRules;
  policyMatches(rules: SessionRules, settings: TaskSettings): boolean;
  /** Whether the service has ended. */
  closed(): boolean;
  emit(event: AgentEvent): void;
  patch(chatId: string, changes: Partial<ChatRecord>, touch?: boolean): void;
  nameRun(chatId: string, title: string): void;
  /** Gives the session the title of its chat; a failure is only logged. */
  publishForkTitle(chat: ChatRecord): Promise<void>;
  messages(chatId: string, observe?: boolean): Promise<readonly MessageRecord[]>;
  busy(chatId: string): boolean;
  attachSession(settings: TaskSettings, sessionId: string): Promise<ChatRecord>;
  /** The budget that the user has agreed to for the action. */
  actionScope(chatId: string, action: 'fork' | 'duplicate', messageId: string | null): string;
  log(line: string): void;
}
