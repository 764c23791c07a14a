import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { PermissionRule } from '../../../src/domain/tasks/task-settings.ts';
import { RemoteAgentAuthority } from '../../../src/main/services/server-chats/agent-authority.ts';
import { RemoteAgentJournal } from '../../../src/main/services/server-chats/agent-journal.ts';
import { ManagedOutbox } from '../../../src/main/services/server-chats/outbox/managed-outbox.ts';
import { RemotePromptConfig } from '../../../src/main/services/server-chats/prompt/remote-prompt-config.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { chatsOnServer } from './chats-on-server.ts';

/** One chat on a real engine, and what tells the engine of the user's messages. */
export async function boundChat(
  kind: 'opencode' | 'supervisor',
  script: ModelScript,
  permissionRules: readonly PermissionRule[] = [],
) {
  const { start, settings, ...place } = await chatsOnServer(kind, script);
  const chats = start();
  const { id } = await chats.sessions.create(settings({ permissionRules }));
  const { binding, client, chat } = await chats.authority.context(id);
  chats.shutdown();
  const { store, connections } = place;
  return {
    ...place,
    id,
    binding,
    client,
    settings: chat.settings,
    /** The texts of each message that the engine has of the user, whatever our records say. */
    async asked(): Promise<readonly (readonly string[])[]> {
      const { data = [] } = await client.v2.session.messages({ sessionID: binding.sessionId });
      return data
        .filter(({ info }) => info.role === 'user')
        .map(({ parts }) => parts.flatMap(part => (part.type === 'text' ? [part.text] : [])));
    },
    /** With nothing in mind but what is stored: as after a start. */
    start(emit: (event: AgentEvent) => void = () => {}) {
      const state = new RemoteAgentJournal(store);
      const authority = new RemoteAgentAuthority({ store, connections, state });
      const outbox = new ManagedOutbox(store, connections, it => authority.binding(it), emit);
      const prompts = new RemotePromptConfig({
        store,
        state,
        connections,
        authority,
        projectPrepared: () => false,
        updateSettings: async () => {},
        log: () => {},
      });
      return { state, authority, outbox, prompts };
    },
  };
}
