/** What sending a message to a server needs of the others who work on its chat. */
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { ProjectFilesService } from '../../servers/projects/project-files-service.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority } from '../agent-authority.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { RemoteAgentLifecycle } from '../lifecycle/remote-agent-lifecycle.ts';
import type { ManagedOutbox } from '../outbox/managed-outbox.ts';
import type { RemotePromptConfig } from '../prompt/remote-prompt-config.ts';
import type { SentWords } from './sent-words.ts';

export interface SendingServices {
  readonly store: Pick<Store, 'listMessages'>;
  readonly state: Pick<
    RemoteAgentJournal,
    'delivery' | 'waitingPrompts' | 'projectLeases' | 'save'
  >;
  readonly connections: Pick<RemoteConnections, 'models' | 'directControl'>;
  readonly authority: RemoteAgentAuthority;
  readonly outbox: Pick<ManagedOutbox, 'reserveControl' | 'enqueue' | 'pause'>;
  readonly prompts: Pick<
    RemotePromptConfig,
    'options' | 'managed' | 'mentionParts' | 'selectedModelId'
  >;
  readonly lifecycle: Pick<RemoteAgentLifecycle, 'resumeEnvironment'>;
  /** Without it, messages go to servers that are connected directly without a lease. */
  readonly projectFiles?: Pick<ProjectFilesService, 'status' | 'acquire' | 'release'> | undefined;
  readonly words: Pick<SentWords, 'keep'>;
  /** Whether the service has ended. */
  closed(): boolean;
  /** Runs when the earlier operations of the chat have ended. */
  ordered<T>(chatId: string, operation: () => Promise<T>): Promise<T>;
  /** Reads the chat anew from its server, and settles by that what became of an earlier message. */
  messages(chatId: string): Promise<readonly MessageRecord[]>;
  rename(chatId: string, title: string): Promise<void>;
  patch(chatId: string, changes: Partial<ChatRecord>): void;
  watch(chatId: string): void;
  queueRefresh(chatId: string): void;
  emit(event: AgentEvent): void;
  log(line: string): void;
  language(): 'ru' | 'en';
}
