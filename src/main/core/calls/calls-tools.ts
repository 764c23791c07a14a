import { log } from '../../services/log/log.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { Calls } from './create-calls.ts';

export interface CallsToolServices extends Pick<Calls, 'callLibrary'> {
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly settings: Pick<SettingsService, 'language'>;
}

/** With these, agents answer questions about recorded calls. */
export function callsTools({ agent, callLibrary, settings }: CallsToolServices): LoadTools {
  return async () => {
    const [{ registerCallsTools }, agents] = await Promise.all([
      import('../../services/calls/tools/register-calls-tools.ts'),
      agent.load(),
    ]);
    return (mcp, toolSession) =>
      registerCallsTools(mcp, toolSession, {
        library: callLibrary.load,
        language: () => settings.language(),
        chat: session => agents.bridgeChat(session),
        allowed: chatId => agents.actsForUser(chatId),
        log,
      });
  };
}
