/** Notices that the page shows through its browser, in place of the system of a computer. */
import type {
  BrowserNotifications,
  BrowserPermission,
} from '../../src/application/settings/notifications-controller.ts';
import type { HostNotification } from '../../src/shared/web-host/web-host-protocol.ts';
import type { WebHostClient } from './web-host-client.ts';

const WEB_NOTIFICATIONS_KEY = 'tarn:web-notifications';

/** For a browser that keeps nothing. */
let isOn = true;

function notificationsEnabled(): boolean {
  try {
    const stored = localStorage.getItem(WEB_NOTIFICATIONS_KEY);
    return stored === null ? isOn : stored === 'true';
  } catch {
    return isOn;
  }
}

function setNotificationsEnabled(on: boolean): void {
  isOn = on;
  try {
    localStorage.setItem(WEB_NOTIFICATIONS_KEY, String(on));
  } catch {
    // It then holds until the page is loaded again.
  }
}

/** Some browsers tell of a change only there, and not at the notifications themselves. */
async function permissionStatus(): Promise<PermissionStatus | null> {
  try {
    return await navigator.permissions.query({ name: 'notifications' });
  } catch {
    return null;
  }
}

function notificationPermission(status: PermissionStatus | null): BrowserPermission {
  if (!('Notification' in globalThis)) return 'unsupported';
  if (!status) return Notification.permission;
  return status.state === 'prompt' ? 'default' : status.state;
}

async function requestPermission(
  permission = notificationPermission(null),
): Promise<BrowserPermission> {
  return permission === 'default' ? Notification.requestPermission() : permission;
}

/** Tells how the permission stands, now and whenever the user may have changed it. */
function watchNotificationPermission(
  listener: (permission: BrowserPermission) => void,
): () => void {
  const stop = new AbortController();
  const { signal } = stop;
  void permissionStatus().then(status => {
    if (signal.aborted) return;
    const tell = () => listener(notificationPermission(status));
    for (const name of ['focus', 'storage', 'pageshow']) {
      addEventListener(name, tell, { signal });
    }
    document.addEventListener('visibilitychange', tell, { signal });
    status?.addEventListener('change', tell, { signal });
    tell();
  });
  return () => stop.abort();
}

export const browserNotifications: BrowserNotifications = {
  enabled: notificationsEnabled,
  setEnabled: setNotificationsEnabled,
  requestPermission,
  subscribe: watchNotificationPermission,
};

export async function showBrowserNotification(
  client: Pick<WebHostClient, 'notificationClicked'>,
  { id, title, body, silent }: HostNotification,
): Promise<void> {
  const permission = notificationPermission(await permissionStatus());
  if (permission !== 'granted' || !notificationsEnabled()) return;
  const notification = new Notification(title, { body, silent });
  notification.addEventListener('click', () => {
    focus();
    client.notificationClicked(id);
  });
}
