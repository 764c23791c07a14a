/** What reading the chats of servers needs of the others who work on them. */
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { PermissionRule, TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority, ServerChatContext } from '../agent-authority.ts';
import type { RemoteAgentDecisions } from '../agent-decisions.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { RemoteBinding } from '../journal-records.ts';
import type { ManagedOutbox } from '../outbox/managed-outbox.ts';
import type { PendingRequests } from '../pending-requests.ts';

export interface SnapshotServices {
  readonly store: Pick<
    Store,
    'getChat' | 'listMessages' | 'putMessage' | 'replaceMessages' | 'atomic'
  >;
  readonly state: Pick<
    RemoteAgentJournal,
    'bindings' | 'delivery' | 'projectLeases' | 'waitingPrompts'
  >;
  readonly authority: Pick<RemoteAgentAuthority, 'epoch' | 'policyRevision'>;
  readonly decisions: RemoteAgentDecisions;
  readonly requests: PendingRequests;
  context(chatId: string): Promise<ServerChatContext>;
  /** Fails when the chat is no longer bound like that. */
  assertCurrent(binding: RemoteBinding): void;
  mapping(chatId: string): MappingContext;
  /** Whether the engine of the chat pays for its models with the account of this computer. */
  rubCatalog(chatId: string): boolean;
  policyMatches(rules: readonly unknown[], settings: TaskSettings): boolean;
  policySeen(chatId: string, rules: readonly unknown[], settings: TaskSettings): void;
  permissionRules(settings: TaskSettings): readonly PermissionRule[];
  sessionGone(client: RemoteClients, binding: RemoteBinding): Promise<boolean>;
  /** The server no longer has the session. */
  markSessionDeleted(chatId: string, binding: RemoteBinding): void;
  /** The server has told so, which is still to be checked. */
  sessionDeleted(chatId: string): void;
  queueRefresh(chatId: string): void;
  /** The messages that a managed server gives to the engine itself. */
  readonly outbox: Pick<ManagedOutbox, 'chatIds' | 'nextWork' | 'changes'>;
  /** Whether somebody follows the chat. */
  observed(chatId: string): boolean;
  /** Answers what the user has allowed beforehand; nobody waits for it. */
  allowGranted(
    chatId: string,
    client: RemoteClients,
    directory: string,
    requestIds: readonly string[],
  ): void;
  /** Writes the journal. */
  saveDelivery(): void;
  chat(chatId: string): ChatRecord;
  patch(chatId: string, changes: Partial<ChatRecord>, touch?: boolean): void;
  emit(event: AgentEvent): void;
  log(line: string): void;
}
