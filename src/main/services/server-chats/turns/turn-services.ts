/** What controls the turns of the chats on servers needs of the others who work on them. */
import type {
  ChatRecord,
  MessageRecord,
  SubagentRecord,
} from '../../../../domain/chats/chat-records.ts';
import type { MessageQueue } from '../../../../domain/chats/message-queue.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority } from '../agent-authority.ts';
import type { RemoteAgentDecisions } from '../agent-decisions.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { ProjectLease } from '../journal-records.ts';
import type { RemoteAgentLifecycle } from '../lifecycle/remote-agent-lifecycle.ts';
import type { PendingRequests } from '../pending-requests.ts';

/** What changes the history of a session in a project, where other chats may work too. */
export type HistoryChange =
  | { readonly kind: 'revert'; readonly sessionId: string; readonly messageId: string }
  | { readonly kind: 'unrevert'; readonly sessionId: string }
  | {
      readonly kind: 'compact';
      readonly sessionId: string;
      readonly providerId: string;
      readonly modelId: string;
    };

interface TurnProjects {
  status(
    connectionId: string,
    directory: string,
  ): Promise<{ readonly owner: ProjectLease | null; readonly available: boolean }>;
  release(connectionId: string, lease: ProjectLease, stop?: boolean): Promise<void>;
  mutate(connectionId: string, directory: string, change: HistoryChange): Promise<unknown>;
}

export interface TurnServices {
  readonly state: RemoteAgentJournal;
  readonly store: Pick<Store, 'getChat'>;
  readonly connections: Pick<
    RemoteConnections,
    'get' | 'models' | 'environment' | 'environments' | 'stopEnvironment' | 'quoteCloud'
  >;
  readonly authority: RemoteAgentAuthority;
  readonly decisions: RemoteAgentDecisions;
  readonly requests: PendingRequests;
  readonly observation: { unwatch(chatId: string): void; queueRefresh(chatId: string): void };
  readonly outbox: {
    chatIds(): readonly string[];
    refresh(chatId: string): Promise<Pick<MessageQueue, 'items'>>;
    reserveControl(chatId: string): number;
    pause(chatId: string, paused: boolean, order?: number): Promise<void>;
  };
  readonly snapshots: {
    /** Those of the chat's subagents, and of theirs. */
    children(chatId: string, fresh: boolean): Promise<readonly { readonly id: string }[]>;
    subagents(chatId: string): Promise<readonly SubagentRecord[]>;
  };
  readonly lifecycle: Pick<RemoteAgentLifecycle, 'forkBound'>;
  /** There once the projects of servers are. */
  readonly projectFiles?: TurnProjects | undefined;
  selectedModelId(settings: TaskSettings): string;
  mapping(chatId: string): MappingContext;
  /** Runs when the earlier operations of the chat have ended. */
  ordered<T>(chatId: string, operation: () => Promise<T>): Promise<T>;
  patch(chatId: string, changes: Partial<ChatRecord>, touch?: boolean): void;
  messages(chatId: string): Promise<readonly MessageRecord[]>;
  /** The server has done what it was asked for, whatever becomes of this. */
  refreshAfterMutation(chatId: string, isEngineThere?: boolean): Promise<void>;
  busy(chatId: string): boolean;
  /** Fails with "remote-task-busy" while the task works or is about to. */
  assertIdle(chatId: string): void;
  send(chatId: string, text: string): Promise<void>;
  createChat(settings: TaskSettings): Promise<ChatRecord>;
  log(line: string): void;
}
