import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundle } from '../window/bundle.ts';

const TYPES: Readonly<Record<string, string>> = { '.html': 'text/html', '.js': 'text/javascript' };

/** A site on this computer that greets those whom it has seen before by its title. */
export async function startShopSite() {
  const files = await bundle(fileURLToPath(new URL('shop.tsx', import.meta.url)));
  const server = createServer(({ url = '/', headers }, answer) => {
    const name = url === '/' ? 'index.html' : url.slice(1);
    const text = files.get(name);
    if (text === undefined) {
      answer.writeHead(404).end();
      return;
    }
    const isKnown = headers.cookie?.includes('visited=yes');
    answer.writeHead(200, {
      'content-type': TYPES[extname(name)] ?? 'text/plain',
      'set-cookie': 'visited=yes; Max-Age=86400',
    });
    answer.end(text.replace('<title>Test', `<title>${isKnown ? 'Welcome back' : 'Welcome'}`));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}/`,
    async [Symbol.asyncDispose]() {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
