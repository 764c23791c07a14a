/** Reads and asks for the permissions of macOS through the desktop shell. */
import { execFile } from 'node:child_process';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { log } from '../services/log/log.ts';
import { OsPermissionsService } from '../services/os-permissions/os-permissions.ts';
import { readProfileSetting, saveProfileSetting } from '../services/store/profile-settings.ts';
import type { Profile } from './open-profile.ts';
import type { ShellPlatform } from './shell-platform.ts';

const NOTIFICATION_ANSWER_MS = 60_000;
const NOTIFICATION_BODY = {
  ru: 'Уведомления включены: так Verdal сообщит о готовой задаче.',
  en: 'Notifications are on: this is how a finished task will tell you.',
};

export function shellOsPermissions({
  platform,
  settings,
  store,
}: Pick<Profile, 'platform' | 'settings' | 'store'>): OsPermissionsService {
  const { permissionApis } = platform;
  return new OsPermissionsService({
    platform: platform.os,
    ...permissionApis,
    showNotification: () =>
      showTest(platform, NOTIFICATION_BODY[settings.language()], settings.quietNotifications),
    openExternal: address => platform.openExternal(address),
    osascript: (words, limit) =>
      new Promise(resolve => {
        execFile('/usr/bin/osascript', words, { timeout: limit }, (error, _, complaints) => {
          resolve({ code: error ? 1 : 0, complaints });
        });
      }),
    automationAsked: () => readProfileSetting(store, 'automationAsked', false) === true,
    markAutomationAsked: () => saveProfileSetting(store, 'automationAsked', true),
    bundleId: platform.packaged ? process.env.__CFBundleIdentifier : undefined,
    log,
  });
}

/** Null when it was shown, or when nobody could tell in time. */
function showTest(platform: ShellPlatform, body: string, silent: boolean): Promise<unknown> {
  const { notifications } = platform;
  if (!notifications.isSupported()) return Promise.resolve(null);
  return new Promise(resolve => {
    const notification = notifications.create({ title: APPLICATION_NAME, body, silent });
    const timer = setTimeout(() => resolve(null), NOTIFICATION_ANSWER_MS).unref();
    notification.events.subscribe(event => {
      clearTimeout(timer);
      resolve(event.type === 'failed' ? event.error || 'failed' : null);
    });
    notification.show();
  });
}
