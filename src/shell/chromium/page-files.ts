/** Answers a page's requests for its own files, and for no others. */
import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import contentTypes from './content-types.json' with { type: 'json' };

const CONTENT_TYPES: Readonly<Record<string, string | undefined>> = contentTypes;

export async function servePageFile(
  folder: string,
  pathname: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const file = await fileBelow(folder, pathname);
  if (file === undefined || request.method !== 'GET') {
    // Browsers ask for an icon unasked, and would report its absence as a fault of the page.
    const missing = pathname === '/favicon.ico' ? 204 : 404;
    response.writeHead(file ? 405 : missing).end();
    return;
  }
  // The browser keeps compiled scripts with the answers that it may use again.
  const version = `"${file.size}-${file.mtimeMs}"`;
  response.setHeader('ETag', version);
  if (!response.hasHeader('Cache-Control')) response.setHeader('Cache-Control', 'no-cache');
  response.setHeader(
    'Content-Type',
    CONTENT_TYPES[extname(file.path)] ?? 'application/octet-stream',
  );
  if (request.headers['if-none-match'] === version) {
    response.writeHead(304).end();
    return;
  }
  response.setHeader('Content-Length', file.size);
  await pipeline(createReadStream(file.path), response);
}

interface PageFile {
  readonly path: string;
  readonly size: number;
  readonly mtimeMs: number;
}

/** Nothing outside the folder, not even by a link that lies inside it. */
async function fileBelow(folder: string, pathname: string): Promise<PageFile | undefined> {
  try {
    const [path, root] = await Promise.all([
      realpath(join(folder, decodeURIComponent(pathname))),
      realpath(folder),
    ]);
    if (!path.startsWith(root + sep)) return undefined;
    const entry = await stat(path);
    return entry.isFile() ? { path, size: entry.size, mtimeMs: entry.mtimeMs } : undefined;
  } catch {
    return undefined;
  }
}
