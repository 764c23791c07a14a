/** What the core has of a computer that only hosts it: no desktop, and a user at the other end of a socket. */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { StreamEvent } from '../../src/domain/ports/port-events.ts';
import type { ShellPlatform } from '../../src/main/core/shell-platform.ts';
import { applicationFolder, version } from '../../src/main/desktop/application-build.ts';
import { createUpdates } from '../../src/main/desktop/updates.ts';
import { Emitter } from '../../src/shared/emitter.ts';
import type { HostRequest } from '../../src/shared/web-host/web-host-protocol.ts';
import type {
  MessageBoxOptions,
  NotificationEvent,
  NotificationOptions,
  SystemNotification,
} from '../../src/shell/shell.ts';
import { spawnPseudoTerminal } from '../../src/shell/system/pseudo-terminal.ts';
import { forkWorker } from '../../src/shell/system/worker-process.ts';
import { sealedSecrets } from './sealed-secrets.ts';

export interface UserPages {
  /** The page whose call is running. */
  caller(): string | undefined;
  /** The language of the user's browser. */
  locale(): string | undefined;
  /** Reaches that page, or whichever the user looks at. */
  request(request: HostRequest): void;
  emit(event: StreamEvent): void;
  focused(): boolean;
  /** The pressed button. */
  ask(question: MessageBoxOptions): Promise<number>;
  /** The user has clicked it in the page. */
  onNotificationClick(id: string, clicked: () => void): void;
  /** Hands over a file that was written where `saveDialog` said. */
  offer(file: string): void;
}

export function hostPlatform(folder: string, pages: UserPages): ShellPlatform {
  const path = (name: string) => {
    const place = join(folder, name);
    mkdirSync(place, { recursive: true, mode: 0o700 });
    return place;
  };
  return {
    os: 'linux',
    packaged: false,
    localExecution: false,
    version,
    appPath: applicationFolder,
    resourcesPath: applicationFolder,
    caller: () => pages.caller(),
    get locale() {
      return pages.locale();
    },
    path,
    relaunch() {},
    setTheme() {},
    launchAtLogin() {},
    secrets: sealedSecrets(join(folder, 'secrets.key')),
    notifications: {
      isSupported: () => true,
      create: options => notification(options, pages),
    },
    messageBox: question => pages.ask(question),
    openDialog: async () => [],
    async saveDialog({ defaultPath }) {
      const place = join(path('downloads'), randomUUID());
      mkdirSync(place, { mode: 0o700 });
      return join(place, basename(defaultPath));
    },
    async saved(file) {
      pages.offer(file);
    },
    async openExternal(url) {
      pages.request({ kind: 'open', url });
    },
    openPath: async () => 'no desktop here',
    async showItemInFolder() {},
    emit: event => pages.emit(event),
    focused: () => pages.focused(),
    showWindow() {},
    updates: options =>
      createUpdates(options, {
        os: 'linux',
        packaged: false,
        dataFolder: folder,
        quit() {},
        restarts: () => false,
      }),
    permissionApis: {
      isTrustedAccessibilityClient: async () => false,
      getMediaAccessStatus: async () => 'denied',
      async requestScreenCapture() {},
    },
    ownProcesses: async () => [process.pid],
    onPower: () => () => {},
    blockSuspension: () => () => {},
    spawnPty: spawnPseudoTerminal,
    forkWorker,
  };
}

function notification(
  { title, body, silent = false }: NotificationOptions,
  pages: UserPages,
): SystemNotification {
  const events = new Emitter<NotificationEvent>();
  return {
    events,
    show() {
      const id = randomUUID();
      pages.onNotificationClick(id, () => events.emit({ type: 'click' }));
      pages.request({ kind: 'notification', id, title, body, silent });
      events.emit({ type: 'shown' });
    },
  };
}
