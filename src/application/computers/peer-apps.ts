/**
 * The applications of other computers that this window drives. Each stays for a while after it was
 * last shown, so that going back and forth between computers costs nothing.
 */
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import { portErrorCode, VerdalError } from '../../domain/ports/port-errors.ts';
import { AppCore } from '../app/app-core.ts';
import { initialAppState } from '../app/app-state.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { controlledCapabilities } from '../ports/capabilities.ts';
import { createPorts, type PortsOptions } from '../ports/create-ports.ts';
import { createPeerPortClient } from './peer-port-client.ts';

export const PEER_APP_IDLE_MS = 600_000;

interface PeerPorts {
  readonly ports: AppPorts;
  dispose(): void;
}

/** `askCode` has the user approve a call that the other computer wants approved. */
export type PeerPortsFactory = (
  deviceId: string,
  askCode: () => Promise<string | null>,
) => Promise<PeerPorts>;

export interface PeerAppLease {
  readonly ready: Promise<AppCore>;
  release(): void;
}

type DrivenDevice = Pick<RemoteDevice, 'id' | 'name' | 'platform'>;

interface Entry {
  readonly ready: Promise<AppCore>;
  users: number;
  /** From the moment at which it can be shown. */
  app?: AppCore;
  end(): void;
  idle?: ReturnType<typeof setTimeout>;
}

/** A computer that refuses a call may let itself only be watched by now: what it allows is read anew. */
export function peerPortsFactory(
  remoteControl: AppPorts['remoteControl'],
  pickers: Pick<PortsOptions, 'pickLocalFiles'>,
): PeerPortsFactory {
  const watched: typeof remoteControl = {
    ...remoteControl,
    async portCall(deviceId, ...call) {
      try {
        return await remoteControl.portCall(deviceId, ...call);
      } catch (error) {
        if (portErrorCode(error) === 'forbidden') {
          remoteControl.open(deviceId, null).catch(() => {});
        }
        throw error;
      }
    },
  };
  return async (deviceId, askCode) => {
    const client = createPeerPortClient(watched, deviceId, { askCode });
    try {
      const resumed = (resync: () => void) => void client.onResumed(resync);
      const ports = await createPorts(client.api, { ...pickers, resumed });
      return { ports, dispose: client.dispose };
    } catch (error) {
      client.dispose();
      throw error;
    }
  };
}

export class PeerApps {
  readonly #home: AppCore;
  readonly #open: PeerPortsFactory;
  readonly #askCode: (computer: string) => Promise<string | null>;
  readonly #entries = new Map<string, Entry>();

  constructor(
    home: AppCore,
    open: PeerPortsFactory,
    askCode: (computer: string) => Promise<string | null>,
  ) {
    this.#home = home;
    this.#open = open;
    this.#askCode = askCode;
  }

  /** The application stays at least until it is released. */
  acquire(device: DrivenDevice): PeerAppLease {
    const entry = this.#entries.get(device.id) ?? this.#start(device);
    clearTimeout(entry.idle);
    entry.users += 1;
    let held = true;
    const release = () => {
      if (!held) return;
      held = false;
      entry.users -= 1;
      if (entry.users > 0 || this.#entries.get(device.id) !== entry) return;
      entry.idle = setTimeout(() => this.#dispose(device.id, entry), PEER_APP_IDLE_MS);
    };
    return { ready: entry.ready, release };
  }

  disposeAll(): void {
    for (const [id, entry] of [...this.#entries]) this.#dispose(id, entry);
  }

  /** For a page that is about to go. */
  sendUnsaved(): void {
    for (const { app } of this.#entries.values()) app?.settings.sendUnsaved();
  }

  #start(device: DrivenDevice): Entry {
    const { promise, resolve, reject } = Promise.withResolvers<AppCore>();
    const entry: Entry = { ready: promise, users: 0, end() {} };
    this.#entries.set(device.id, entry);
    this.#build(device, entry).then(resolve, (error: unknown) => {
      this.#dispose(device.id, entry);
      reject(error);
    });
    return entry;
  }

  /** Whoever ends the entry meanwhile ends what was built so far. */
  async #build(device: DrivenDevice, entry: Entry): Promise<AppCore> {
    const { id, name, platform } = device;
    const home = this.#home;
    await home.ports.remoteControl.portEvents(id, true);
    this.#assertCurrent(id, entry);
    const { ports, dispose } = await this.#open(id, () => this.#askCode(name));
    entry.end = dispose;
    this.#assertCurrent(id, entry);

    const os = platform === 'web' ? 'linux' : platform;
    const app = new AppCore(ports, home.shell, {
      capabilities: controlledCapabilities(home.capabilities, device, os),
      version: () => home.version,
      window: home.window,
      webTabs: home.webTabs,
      browserNotifications: home.browserNotifications,
      desktopRelease: () => home.desktopRelease(),
      initialState: initialAppState(os, home.store.get().settings.language),
      home,
    });
    entry.end = () => {
      app.dispose();
      dispose();
    };
    await app.start();
    this.#assertCurrent(id, entry);
    entry.app = app;
    return app;
  }

  #assertCurrent(id: string, entry: Entry): void {
    if (this.#entries.get(id) === entry) return;
    entry.end();
    throw new VerdalError('remote-control-channel-closed');
  }

  #dispose(id: string, entry: Entry): void {
    if (this.#entries.get(id) !== entry) return;
    this.#entries.delete(id);
    clearTimeout(entry.idle);
    entry.end();
    // The link may be gone already.
    this.#home.ports.remoteControl.portEvents(id, false).catch(() => {});
  }
}
