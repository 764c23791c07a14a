/** Where images are fetched from. What arrives is checked, yet nobody else shall learn who asks. */
import { isSafeTransport } from '../../../../shared/loopback.ts';
import { IMAGE_FILE_NAME } from './image-manifest.ts';

const MAX_DOWNLOAD_REDIRECTS = 5;

export interface FeedRequest {
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
}

export function feedFileUrl(feed: string, file: string): URL {
  const base = new URL(feed);
  if (!isSafeTransport(base)) {
    throw new Error(`sandbox image feed must be https: ${base.origin}`);
  }
  if (!IMAGE_FILE_NAME.test(file)) throw new Error('bad rootfs file name');
  if (!base.pathname.endsWith('/')) base.pathname += '/';
  return new URL(file, base);
}

/** Gives the first answer that leads nowhere else. */
export async function followFeedRedirects(url: URL, request: FeedRequest): Promise<Response> {
  let address = url;
  for (let followed = 0; ; followed++) {
    const response = await fetch(address, { ...request, redirect: 'manual' });
    if (response.status < 300 || response.status >= 400) return response;
    await response.body?.cancel().catch(() => {});
    const location = response.headers.get('location');
    if (location === null || followed === MAX_DOWNLOAD_REDIRECTS) {
      throw new Error('sandbox-image-too-many-redirects');
    }
    address = new URL(location, address);
    if (!isSafeTransport(address)) {
      throw new Error(`sandbox-image-redirect-refused: ${address.origin}`);
    }
  }
}
