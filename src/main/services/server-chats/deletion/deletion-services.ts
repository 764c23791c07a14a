/** What the deletion of a chat needs of the others who work on it. */
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority } from '../agent-authority.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { RemoteAgentLifecycle } from '../lifecycle/remote-agent-lifecycle.ts';

export interface DeletionServices {
  readonly state: RemoteAgentJournal;
  readonly store: Pick<Store, 'getChat' | 'removeChat'>;
  readonly connections: Pick<
    RemoteConnections,
    'get' | 'environment' | 'environments' | 'stopEnvironment'
  >;
  readonly authority: RemoteAgentAuthority;
  readonly observation: {
    unwatch(chatId: string): void;
    cancelRefresh(chatId: string): void;
  };
  readonly decisions: { forget(chatId: string): void };
  readonly snapshots: { forget(chatId: string): void };
  readonly outbox: {
    clear(chatId: string): Promise<void>;
    forgetChat(chatId: string): void;
  };
  readonly lifecycle: Pick<RemoteAgentLifecycle, 'resumeEnvironment'>;
  /** Whether the service has ended. */
  closed(): boolean;
  /** Runs when the earlier operations of the chat have ended. */
  ordered<T>(chatId: string, operation: () => Promise<T>): Promise<T>;
  stop(chatId: string): Promise<void>;
  /** The same for those whose turn it is already. */
  stopBound(chatId: string): Promise<void>;
  emit(event: AgentEvent): void;
  log(line: string): void;
}
