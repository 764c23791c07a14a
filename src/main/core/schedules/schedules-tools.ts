import { log } from '../../services/log/log.ts';
import type { SchedulesToolsOptions } from '../../services/schedules/register-schedules-tools.ts';
import type { Store } from '../../services/store/store.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import type { SettingsService } from '../settings/settings-service.ts';

export interface SchedulesToolServices {
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly store: Pick<Store, 'getChat'>;
  readonly settings: Pick<SettingsService, 'language'>;
  readonly scheduler: SchedulesToolsOptions['scheduler'];
}

/** With these, agents plan tasks. */
export function schedulesTools({
  agent,
  store,
  settings,
  scheduler,
}: SchedulesToolServices): LoadTools {
  return async () => {
    const [{ registerSchedulesTools }, agents] = await Promise.all([
      import('../../services/schedules/register-schedules-tools.ts'),
      agent.load(),
    ]);
    return (mcp, toolSession) =>
      registerSchedulesTools(mcp, toolSession, {
        scheduler,
        language: () => settings.language(),
        chat: session => agents.bridgeChat(session),
        allowed: chatId => agents.actsForUser(chatId),
        settings: chatId => store.getChat(chatId)?.settings ?? null,
        approve: (...card) => agents.approvals.approveSchedule(...card),
        log,
      });
  };
}
