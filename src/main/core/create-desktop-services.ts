/** Builds what speaks to the user through their desktop, outside of the windows. */
import { lastRecapHeadline } from '../../domain/chats/chat-rules.ts';
import { log } from '../services/log/log.ts';
import { TaskNotifications } from '../services/notifications/task-notifications.ts';
import type { OsPermissionsService } from '../services/os-permissions/os-permissions.ts';
import type { Profile } from './open-profile.ts';
import { shellOsPermissions } from './shell-os-permissions.ts';

export interface DesktopServices {
  readonly osPermissions: OsPermissionsService;
  readonly notifications: TaskNotifications;
}

export function createDesktopServices({
  platform,
  settings,
  store,
  send,
}: Pick<Profile, 'platform' | 'settings' | 'store' | 'send'>): DesktopServices {
  const { doc, quietNotifications } = settings;
  return {
    osPermissions: shellOsPermissions({ platform, settings, store }),
    notifications: new TaskNotifications({
      enabled: () => doc.notifications !== false,
      sound: () => doc.notificationSound !== false && !quietNotifications,
      language: () => settings.language(),
      notifications: platform.notifications,
      focused: () => platform.focused(),
      recap: chatId => lastRecapHeadline(store.listMessages(chatId)),
      open(chatId) {
        platform.showWindow();
        send({ port: 'notify', chatId });
      },
      log,
    }),
  };
}
