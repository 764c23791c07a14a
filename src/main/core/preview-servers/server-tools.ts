import type { LocalAgent } from '../agent/local-agent.ts';
import type { TaskEvents } from '../chats/task-events.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import type { OnDemand } from '../on-demand.ts';
import type { ChatPreviewServers } from './create-preview-servers.ts';

export interface ServerToolServices {
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly previewServers: Pick<OnDemand<ChatPreviewServers>, 'load'>;
  readonly taskEvents: Pick<TaskEvents, 'take'>;
  readonly browser: (chatId: string) => boolean;
}

export function serverTools(services: ServerToolServices): LoadTools {
  return async () => {
    const { registerServerTools } = await import(
      '../../services/preview-servers/register-server-tools.ts'
    );
    const { servers, usable } = await services.previewServers.load();
    return (mcp, toolSession) =>
      registerServerTools(mcp, toolSession, {
        servers,
        chat: async session => (await services.agent.load()).bridgeChat(session),
        allowed: usable,
        browser: services.browser,
        notices: chatId => services.taskEvents.take(chatId),
      });
  };
}
