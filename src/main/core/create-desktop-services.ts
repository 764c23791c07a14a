/** Builds what speaks to the user through their desktop, outside of the windows. */
import { lastRecapHeadline } from '../../domain/chats/chat-rules.ts';
import {
  NO_OS_PERMISSIONS,
  type OsPermissions,
  type PermissionKey,
} from '../../domain/onboarding/onboarding.ts';
import { notAvailable } from '../../domain/ports/not-available.ts';
import { log } from '../services/log/log.ts';
import { TaskNotifications } from '../services/notifications/task-notifications.ts';
import type { Profile } from './open-profile.ts';

export interface DesktopServices {
  readonly osPermissions: {
    status(): Promise<OsPermissions>;
    request(key: PermissionKey): Promise<OsPermissions>;
    openSettings(key: PermissionKey): Promise<void>;
  };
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
    // Linux has none of these, and other systems aren't asked yet.
    osPermissions: {
      status: async () => NO_OS_PERMISSIONS,
      request: async key => Promise.reject(notAvailable(`asking for the permission "${key}"`)),
      openSettings: async key => Promise.reject(notAvailable(`the settings of "${key}"`)),
    },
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
