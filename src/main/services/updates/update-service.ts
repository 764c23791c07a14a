/**
 * Keeps the application current on the channel that the user chose: by itself where it can replace
 * its own package, else by offering the installer for download.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CheckedUpdate } from '../../../domain/ports/contracts/update.ts';
import { feedBaseOf, type LinuxPackage } from '../../../domain/updates/release-feed.ts';
import { shownReleaseVersion } from '../../../domain/updates/release-version.ts';
import {
  DEFAULT_UPDATE_CHANNEL,
  type UpdateChannel,
  type UpdateState,
} from '../../../domain/updates/update-state.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import { equal, messageOf } from '../../../shared/unknown-values.ts';
import { type ManualHost, readManualUpdate } from './manual-update.ts';
import type { Updater, UpdaterEvent } from './package-updater.ts';
import { parseUpdateConfig, UPDATE_CONFIG } from './update-config.ts';

const MINUTE_MS = 60_000;
const CHECK_EVERY_MS = 60 * MINUTE_MS;
const CHECK_TICK_MS = 10 * MINUTE_MS;
const WAKE_CHECK_AFTER_MS = 10 * MINUTE_MS;

export interface UpdateOptions {
  /** Whether updates are downloaded and installed unasked. */
  readonly auto: () => boolean;
  readonly channel: UpdateChannel;
  readonly onState: (state: UpdateState) => void;
  readonly log: (text: string) => void;
}

export interface UpdateHost extends Omit<ManualHost, 'linuxPackage'> {
  readonly packaged: boolean;
  readonly resourcesPath: string;
  readonly feedBases: Readonly<Record<UpdateChannel, string>>;
  /** The kind of package that this program was installed from. */
  readonly packageOwner: () => Promise<LinuxPackage | null>;
  readonly createUpdater: (kind: LinuxPackage) => Promise<Updater>;
  /** The time of day: a computer that slept for hours is due for a check. */
  readonly now: () => number;
}

export class UpdateService {
  readonly #options: UpdateOptions;
  readonly #host: UpdateHost;
  #state: UpdateState;
  #updater: Updater | undefined;
  #isManual = false;
  #linuxPackage: LinuxPackage = 'deb';
  #timer: NodeJS.Timeout | undefined;
  #checkedAt = Number.NEGATIVE_INFINITY;
  #isDisposed = false;
  /** Whether the channels have feeds that this build may follow. */
  #followsChannels = false;
  #feedChannel: UpdateChannel | undefined;
  /** Under the name of a channel: the reading of its list of installers. */
  readonly #flights = new InFlight<void, 'start' | 'poll' | UpdateChannel>();

  constructor(options: UpdateOptions, host: UpdateHost) {
    this.#options = options;
    this.#host = host;
    this.#state = {
      version: null,
      downloaded: false,
      installing: false,
      progress: null,
      manual: null,
      automatic: false,
      channel: options.channel ?? DEFAULT_UPDATE_CHANNEL,
    };
  }

  current(): UpdateState {
    return this.#state;
  }

  /** Finds out how this build is updated, and looks for the first time. */
  async start(): Promise<void> {
    if (this.#isDisposed || this.#timer) return;
    await this.#flights.run('start', () => this.#start());
  }

  /** The computer woke up, or its user came back. */
  wake(): void {
    if (this.#timer && this.#age() >= WAKE_CHECK_AFTER_MS) void this.#poll();
  }

  /** Fails when it can't look: nobody is told to be up to date after that. */
  async check(): Promise<CheckedUpdate> {
    this.#checkedAt = this.#host.now();
    if (this.#isManual) await this.#readDownloads();
    const updater = this.#isDisposed ? undefined : this.#updater;
    if (updater) await this.#checkWith(updater);
    return { ...this.#state, enabled: updater !== undefined && !this.#isDisposed };
  }

  /** True once the application quits into the installer. */
  async install(): Promise<boolean> {
    const updater = this.#updater;
    if (!updater) return false;
    if (this.#state.installing) return true;
    this.#applyAuto(updater);
    this.#patch({ installing: true });
    try {
      if (!this.#state.downloaded) await updater.downloadUpdate();
      if (this.#isDisposed) return false;
      await updater.quitAndInstall();
      return true;
    } catch (error) {
      this.#patch({ downloaded: false, installing: false, progress: null });
      throw error;
    }
  }

  /** What the new feed offers arrives later, as a change of the state. */
  async setChannel(channel: UpdateChannel): Promise<void> {
    if (this.#isDisposed || channel === this.#state.channel) return;
    const nothing = { version: null, downloaded: false, progress: null, manual: null };
    this.#patch({ channel, ...nothing });
    const polling = this.#flights.pending('poll');
    if (!this.#timer && !polling) return;
    // Its answer must not arrive after the new one.
    await polling?.catch(() => {});
    if (this.#isDisposed || this.#state.channel !== channel) return;
    this.#patch(nothing);
    await this.#poll();
  }

  dispose(): void {
    if (this.#isDisposed) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
    if (this.#updater) this.#applyAuto(this.#updater);
    this.#isDisposed = true;
    this.#updater?.events.clear();
    this.#updater?.dispose();
    this.#updater = undefined;
  }

  async #start(): Promise<void> {
    const { packaged, os, feedBases, resourcesPath, createUpdater } = this.#host;
    // A build without any feed has nowhere to look.
    if (!packaged || !Object.values(feedBases).some(Boolean)) return;
    const config = join(resourcesPath, UPDATE_CONFIG);
    const owner = os === 'linux' ? await this.#host.packageOwner() : null;
    if (this.#isDisposed) return;
    this.#linuxPackage = owner ?? 'deb';
    if (!existsSync(config)) {
      this.#log(
        'no app-update.yml, automatic updates are off for this build: a newer release is offered for download',
      );
      this.#isManual = true;
    } else if (!owner) {
      this.#log('not installed from a deb or rpm package, automatic updates are off');
      this.#isManual = true;
    } else {
      await this.#becomeAutomatic(await createUpdater(owner), config);
    }
    await this.#poll();
    if (this.#isDisposed) return;
    this.#timer = setInterval(() => {
      if (this.#age() >= CHECK_EVERY_MS) void this.#poll();
    }, CHECK_TICK_MS);
    this.#timer.unref();
  }

  async #becomeAutomatic(updater: Updater, config: string): Promise<void> {
    const text = await readFile(config, 'utf8').catch(() => '');
    if (this.#isDisposed) return;
    this.#followsChannels = parseUpdateConfig(text) !== null;
    if (!this.#followsChannels) {
      this.#log(
        'app-update.yml is not a generic feed, the update channel cannot change for this build',
      );
      updater.setFeedURL(this.#feedOf('stable'));
    }
    this.#updater = updater;
    updater.events.subscribe(event => this.#follow(event));
    this.#patch({ automatic: true });
  }

  #follow(event: UpdaterEvent): void {
    switch (event.type) {
      case 'update-available': {
        const version = shownReleaseVersion(event.version);
        // The download of an older one has ended with it.
        const progress = version === this.#state.version ? this.#state.progress : null;
        this.#patch({ version, downloaded: false, progress });
        break;
      }
      case 'download-progress':
        this.#patch({ progress: Math.floor(event.percent) });
        break;
      case 'update-downloaded':
        this.#patch({
          version: shownReleaseVersion(event.version),
          downloaded: true,
          progress: null,
        });
        break;
      case 'update-not-available':
        this.#patch({ version: null, downloaded: false, progress: null });
        break;
      case 'error':
        this.#patch({ progress: null });
        this.#log(reasonOf(event.error));
    }
  }

  /** A check that runs already is joined. */
  #poll(): Promise<void> {
    if (this.#isDisposed) return Promise.resolve();
    this.#checkedAt = this.#host.now();
    return this.#flights.run('poll', async () => {
      try {
        await (this.#updater ? this.#checkWith(this.#updater) : this.#readDownloads());
      } catch (error) {
        if (!this.#isDisposed) this.#options.log(`update check failed: ${reasonOf(error)}`);
      }
    });
  }

  async #checkWith(updater: Updater): Promise<void> {
    this.#applyAuto(updater);
    const { channel = DEFAULT_UPDATE_CHANNEL } = this.#state;
    updater.allowPrerelease = channel === 'nightly';
    if (this.#followsChannels && this.#feedChannel !== channel) {
      this.#feedChannel = channel;
      updater.setFeedURL(this.#feedOf(channel));
    }
    await updater.checkForUpdates();
  }

  /** What came from a channel that the user has left is never installed unasked. */
  #applyAuto(updater: Updater): void {
    const auto = this.#options.auto();
    updater.autoDownload = auto;
    const isOfChannel = !this.#followsChannels || this.#feedChannel === this.#state.channel;
    updater.autoInstallOnAppQuit = auto && isOfChannel;
  }

  #readDownloads(): Promise<void> {
    const { channel = DEFAULT_UPDATE_CHANNEL } = this.#state;
    return this.#flights.run(channel, async () => {
      const base = feedBaseOf(channel, this.#host.feedBases);
      const manual = await readManualUpdate(base, {
        ...this.#host,
        linuxPackage: this.#linuxPackage,
      });
      if (this.#state.channel === channel && manual?.url !== this.#state.manual?.url) {
        this.#patch({ manual });
      }
    });
  }

  #feedOf(channel: UpdateChannel): string {
    const base = feedBaseOf(channel, this.#host.feedBases);
    return base && `${base}/releases`;
  }

  #age(): number {
    return this.#host.now() - this.#checkedAt;
  }

  #patch(change: Partial<UpdateState>): void {
    const next = { ...this.#state, ...change };
    if (this.#isDisposed || equal(next, this.#state)) return;
    this.#state = next;
    this.#options.onState(next);
  }

  #log(text: string): void {
    this.#options.log(`updater: ${text}`);
  }
}

/** What lies behind the code that the window gets. */
function reasonOf(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined;
  return cause === undefined ? messageOf(error) : `${messageOf(error)} (${messageOf(cause)})`;
}
