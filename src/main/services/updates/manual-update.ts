/** For builds that can't update themselves: the installer of a newer release, to be downloaded. */
import {
  type DesktopRelease,
  desktopOsOf,
  installerFor,
  type LinuxPackage,
  MANIFEST_MAX_BYTES,
  parseDesktopRelease,
} from '../../../domain/updates/release-feed.ts';
import { isNewerRelease } from '../../../domain/updates/release-version.ts';
import type { ManualUpdate } from '../../../domain/updates/update-state.ts';
import { collectResponseBody } from '../../../shared/node/http-bodies.ts';

const TIMEOUT_MS = 15_000;

export interface ManualHost {
  readonly os: 'linux' | 'darwin' | 'win32';
  readonly arch: string;
  readonly version: string;
  readonly linuxPackage: LinuxPackage;
}

/** Null when there is nothing newer for this computer. */
export async function readManualUpdate(
  base: string,
  { os, arch, version, linuxPackage }: ManualHost,
): Promise<ManualUpdate | null> {
  // This channel has no feed.
  if (base === '') return null;
  const response = await fetch(`${base}/releases/downloads.json`, {
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!response.ok) {
    await response.body?.cancel();
    throw new Error(`the download list answered ${response.status}`);
  }
  const read = await readDesktopReleaseFeed(response, base);
  if (!read) throw new Error('the download list cannot be read');
  const installer = installerFor(read.release, desktopOsOf(os), arch, linuxPackage);
  if (!installer || !isNewerRelease(read.release.version, version)) return null;
  return { version: read.release.version, url: installer.url };
}

/** Null for a body that is no list of installers. */
async function readDesktopReleaseFeed(
  response: Response,
  base: string,
): Promise<{ readonly manifest: unknown; readonly release: DesktopRelease } | null> {
  const body = String(await collectResponseBody(response, MANIFEST_MAX_BYTES));
  let manifest: unknown;
  try {
    manifest = JSON.parse(body);
  } catch {
    return null;
  }
  const release = parseDesktopRelease({ base, manifest });
  return release && { manifest, release };
}
