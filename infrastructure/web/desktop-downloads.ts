/** The installers of the desktop application that the host of a page offers. */
import { type DesktopRelease, parseDesktopRelease } from '../../src/domain/updates/release-feed.ts';
import { isRecord } from '../../src/shared/unknown-values.ts';
import type { WebConfig } from './web-config.ts';

export async function loadDesktopDownloads(
  fetchFile: typeof fetch,
  { downloads }: Pick<WebConfig, 'downloads'>,
  pageUrl: string,
): Promise<DesktopRelease> {
  const release = downloads && (await readRelease(fetchFile, new URL(downloads, pageUrl)));
  if (!release) throw new Error('downloads-unavailable');
  return release;
}

async function readRelease(fetchFile: typeof fetch, url: URL): Promise<DesktopRelease | null> {
  try {
    const response = await fetchFile(url, { credentials: 'same-origin' });
    const feed: unknown = response.ok ? await response.json() : null;
    if (!isRecord(feed) || typeof feed.base !== 'string') return null;
    return parseDesktopRelease({ base: feed.base, manifest: feed.manifest });
  } catch {
    return null;
  }
}
