/** Ties the agents' control of the desktop to the chats, to the user's keys and to notifications. */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { DesktopOptions, HostBridgeHandle } from '../../services/host-bridge/host-bridge.ts';
import { log } from '../../services/log/log.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';

const STOPPED = {
  ru: 'Управление компьютером остановлено',
  en: 'Computer control stopped',
};

/** Decides what agents may do on the desktop, and ends their turns. */
export interface DesktopJudge {
  readonly approvals: { readonly approveHostAction: DesktopOptions['approve'] };
  stop(chatId: string): Promise<void>;
}

export interface DesktopServices {
  readonly platform: Pick<
    ShellPlatform,
    'os' | 'packaged' | 'desktopStopKey' | 'ownProcesses' | 'notifications'
  >;
  readonly settings: Pick<SettingsService, 'language'>;
  readonly agent: () => DesktopJudge | undefined;
}

export async function desktopOptions({
  platform,
  settings,
  agent,
}: DesktopServices): Promise<DesktopOptions> {
  const { createHostBackend } = await import(
    '../../services/host-bridge/backends/create-host-backend.ts'
  );
  const { os, packaged, desktopStopKey: stopKey, notifications } = platform;
  return {
    backend: await createHostBackend(os, { packaged }),
    language: () => settings.language(),
    async approve(...action) {
      const judge = agent();
      return judge ? judge.approvals.approveHostAction(...action) : { decision: 'deny' };
    },
    stopKey,
    ownProcesses: () => platform.ownProcesses(),
    onStop(chatId) {
      agent()
        ?.stop(chatId)
        .catch(error => log(`host bridge: stop of chat ${chatId} failed: ${messageOf(error)}`));
      if (!notifications.isSupported()) return;
      const body = STOPPED[settings.language()];
      notifications.create({ title: APPLICATION_NAME, body, silent: true }).show();
    },
  };
}

/** A chat that no longer works lets the desktop go. */
export function releaseDesktop(bridge: HostBridgeHandle | undefined, event: AgentEvent): void {
  if (event.type !== 'chat.updated' || isBusy(event.chat.status)) return;
  if (bridge?.desktopHolder() !== event.chat.id) return;
  bridge.stopDesktop();
  log(`host-bridge: chat ${event.chat.id} is no longer working, desktop released`);
}
