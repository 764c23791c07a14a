/** A process of its own: fetches an address for its parent, and tells how many bytes came. */
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { Agent, get } from 'node:https';

export interface Errand {
  readonly url: string;
  /** One connection through each, all at once; an empty text stands for a direct one. */
  readonly proxies: readonly string[];
}

process.on('message', async ({ url, proxies }: Errand) => {
  const received = await Promise.all(proxies.map(proxy => fetchThrough(proxy, url)));
  process.send?.(received.reduce((sum, bytes) => sum + bytes));
});

async function fetchThrough(proxy: string, url: string): Promise<number> {
  const agent = new Agent({ proxyEnv: proxy ? { HTTPS_PROXY: proxy } : {} });
  const request = get(url, { agent, rejectUnauthorized: false });
  const [response]: IncomingMessage[] = await once(request, 'response');
  let bytes = 0;
  response?.on('data', (chunk: Buffer) => {
    bytes += chunk.length;
  });
  if (response) await once(response, 'end');
  return bytes;
}
