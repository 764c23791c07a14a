/** Fetches newer packages of this application from a feed, and hands a checked one to the installer. */
import { createWriteStream } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import {
  type LinuxPackage,
  MANIFEST_MAX_BYTES,
  parseInstallerName,
} from '../../../domain/updates/release-feed.ts';
import { isNewerRelease, isNightlyVersion } from '../../../domain/updates/release-version.ts';
import { Emitter } from '../../../shared/emitter.ts';
import { collectResponseBody } from '../../../shared/node/http-bodies.ts';
import {
  assertContents,
  assertSigned,
  type SignedPackage,
  UPDATE_LIST,
  updateListSchema,
} from './signed-package.ts';

const LIST_TIMEOUT_MS = 15_000;

export type UpdaterEvent =
  | { readonly type: 'update-available' | 'update-downloaded'; readonly version: string }
  | { readonly type: 'download-progress'; readonly percent: number }
  | { readonly type: 'update-not-available' }
  /** Of a download that nobody waits for. */
  | { readonly type: 'error'; readonly error: unknown };

/** What the update service asks of whoever downloads and installs for it. */
export interface Updater {
  readonly events: Emitter<UpdaterEvent>;
  allowPrerelease: boolean;
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  /** What another feed has offered is forgotten. */
  setFeedURL(url: string): void;
  checkForUpdates(): Promise<void>;
  /** Joins a download that is under way. */
  downloadUpdate(): Promise<void>;
  /** Installs what is downloaded as soon as the application has ended, and starts it again. */
  quitAndInstall(): Promise<void>;
  /** The application ends: the last moment to install what is downloaded, where that is wanted. */
  dispose(): void;
}

export interface PackageUpdaterOptions {
  readonly version: string;
  readonly arch: string;
  readonly kind: LinuxPackage;
  /** The public key of who makes this application. */
  readonly key: string;
  /** Where downloads lie. */
  readonly folder: string;
  /** Has the package installed after the end of the application. */
  readonly installAfterQuit: (file: string, offered: SignedPackage, restart: boolean) => void;
  readonly quit: () => void;
}

interface Offer {
  readonly version: string;
  readonly url: string;
  readonly signed: SignedPackage;
}

export class PackageUpdater implements Updater {
  readonly events = new Emitter<UpdaterEvent>();
  allowPrerelease = false;
  autoDownload = true;
  autoInstallOnAppQuit = true;
  readonly #options: PackageUpdaterOptions;
  #feed = '';
  #offer: Offer | undefined;
  #download: { readonly offer: Offer; readonly end: Promise<void> } | undefined;
  #abort = new AbortController();
  #isDownloaded = false;
  #isHandedOver = false;

  constructor(options: PackageUpdaterOptions) {
    this.#options = options;
  }

  setFeedURL(url: string): void {
    this.#feed = url;
    this.#offerAnew(undefined);
  }

  async checkForUpdates(): Promise<void> {
    const feed = this.#feed;
    const offer = await this.#readFeed(feed).catch(failsAs('update-feed-unavailable'));
    if (offer) this.#assertSigned(offer);
    if (feed !== this.#feed) return;
    if (offer?.signed.sha512 !== this.#offer?.signed.sha512) this.#offerAnew(offer);
    if (!offer) {
      this.events.emit({ type: 'update-not-available' });
      return;
    }
    if (this.#isDownloaded) {
      this.events.emit({ type: 'update-downloaded', version: offer.version });
      return;
    }
    this.events.emit({ type: 'update-available', version: offer.version });
    if (!this.autoDownload || this.#download) return;
    this.downloadUpdate().catch(error => {
      if (this.#offer === offer) this.events.emit({ type: 'error', error });
    });
  }

  async downloadUpdate(): Promise<void> {
    const offer = this.#offer;
    if (!offer) throw new Error('there is no update to download');
    if (this.#isDownloaded) return;
    if (this.#download?.offer !== offer) {
      const end = this.#fetch(offer, this.#abort.signal).finally(() => {
        if (this.#download?.offer === offer) this.#download = undefined;
      });
      this.#download = { offer, end };
    }
    await this.#download.end;
  }

  async quitAndInstall(): Promise<void> {
    if (!this.#offer || !this.#isDownloaded) throw new Error('no update is downloaded');
    // It may have lain there for days.
    await assertContents(this.#fileOf(this.#offer), this.#offer.signed).catch(error => {
      this.#isDownloaded = false;
      return failsAs('update-not-genuine')(error);
    });
    this.#handOver(this.#offer, true);
    this.#options.quit();
  }

  dispose(): void {
    this.#abort.abort();
    if (this.#offer && this.#isDownloaded && this.autoInstallOnAppQuit) {
      this.#handOver(this.#offer, false);
    }
  }

  #handOver(offer: Offer, restart: boolean): void {
    if (this.#isHandedOver) return;
    this.#options.installAfterQuit(this.#fileOf(offer), offer.signed, restart);
    this.#isHandedOver = true;
  }

  #offerAnew(offer: Offer | undefined): void {
    this.#abort.abort();
    this.#abort = new AbortController();
    this.#download = undefined;
    this.#isDownloaded = false;
    this.#offer = offer;
  }

  async #readFeed(feed: string): Promise<Offer | undefined> {
    // This channel has no feed.
    if (feed === '') return undefined;
    const { version, arch, kind } = this.#options;
    const response = await fetch(`${feed}/${UPDATE_LIST}`, {
      signal: AbortSignal.timeout(LIST_TIMEOUT_MS),
      cache: 'no-store',
    });
    if (!response.ok) {
      await response.body?.cancel();
      throw new Error(`the update feed answered ${response.status}`);
    }
    const body = await collectResponseBody(response, MANIFEST_MAX_BYTES);
    const offers = updateListSchema.parse(JSON.parse(String(body))).packages.flatMap(signed => {
      const found = parseInstallerName(signed.name);
      const fits = found?.os === 'linux' && found.arch === arch && found.ext === kind;
      if (!fits || !isNewerRelease(found.version, version)) return [];
      if (isNightlyVersion(found.version) && !this.allowPrerelease) return [];
      return [{ version: found.version, url: `${feed}/${signed.name}`, signed }];
    });
    return offers.toSorted((a, b) => (isNewerRelease(a.version, b.version) ? -1 : 1))[0];
  }

  /** The file gets its name only once it is known to be what the maker has signed. */
  async #fetch(offer: Offer, signal: AbortSignal): Promise<void> {
    const file = this.#fileOf(offer);
    await this.#clearFolder(offer);
    if (!(await assertContents(file, offer.signed).then(yes, no))) {
      const unchecked = `${file}.part`;
      try {
        await this.#fetchInto(unchecked, offer, signal).catch(failsAs('update-not-downloaded'));
        await assertContents(unchecked, offer.signed).catch(failsAs('update-not-genuine'));
        await rename(unchecked, file);
      } finally {
        await rm(unchecked, { force: true });
      }
    }
    signal.throwIfAborted();
    this.#isDownloaded = true;
    this.events.emit({ type: 'update-downloaded', version: offer.version });
  }

  async #fetchInto(file: string, { url, signed }: Offer, signal: AbortSignal): Promise<void> {
    const response = await fetch(url, { signal });
    if (!response.ok || !response.body) throw new Error(`the feed answered ${response.status}`);
    let received = 0;
    const count = new Transform({
      transform: (chunk: Uint8Array, _, done) => {
        received += chunk.length;
        // A feed that never ends must not fill the disk.
        if (received > signed.size) return done(new Error('it is longer than announced'));
        const percent = (received / signed.size) * 100;
        this.events.emit({ type: 'download-progress', percent });
        done(null, chunk);
      },
    });
    await pipeline(response.body, count, createWriteStream(file, { mode: 0o600 }), { signal });
  }

  /** Only the newest update is worth its place on the disk. */
  async #clearFolder({ signed }: Offer): Promise<void> {
    const { folder } = this.#options;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const others = (await readdir(folder)).filter(name => parseInstallerName(strip(name)));
    for (const name of others) {
      if (name !== signed.name) await rm(join(folder, name), { force: true });
    }
  }

  #assertSigned({ signed }: Offer): void {
    try {
      assertSigned(signed, this.#options.key);
    } catch (error) {
      failsAs('update-not-genuine')(error);
    }
  }

  #fileOf({ signed }: Offer): string {
    return join(this.#options.folder, signed.name);
  }
}

/** The window has a text for each of these codes; the log tells the cause. */
function failsAs(code: string): (cause: unknown) => never {
  return cause => {
    throw new VerdalError(code, code, { cause });
  };
}

const yes = () => true;
const no = () => false;

function strip(name: string): string {
  return name.replace(/\.part$/, '');
}
