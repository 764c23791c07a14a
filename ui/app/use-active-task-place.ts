import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import type { ExecutionTarget, TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useStore } from './app-context.tsx';

export interface ActiveTaskPlace {
  /** Null while the draft of a new task is shown. */
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  /** This computer when absent. */
  readonly target: ExecutionTarget | undefined;
  readonly remote: Extract<ExecutionTarget, { readonly kind: 'remote' }> | null;
  readonly connection: RemoteConnectionInfo | undefined;
  readonly connections: readonly RemoteConnectionInfo[];
}

/** Where the task on the screen runs, or the one that is being drafted. */
export function useActiveTaskPlace(): ActiveTaskPlace {
  const chat = useStore(
    ({ chats, activeChatId }) => chats.find(({ id }) => id === activeChatId) ?? null,
  );
  const draftSettings = useStore(state => state.draftSettings);
  const connections = useStore(state => state.remoteConnections);
  const settings = chat?.settings ?? draftSettings;
  const target = settings.executionTarget;
  const remote = target?.kind === 'remote' ? target : null;
  const connection = connections.find(({ id }) => id === remote?.connectionId);
  return { chat, settings, target, remote, connection, connections };
}
