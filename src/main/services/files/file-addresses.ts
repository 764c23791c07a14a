/** Addresses through which a page shows images and documents. */
import { extname } from 'node:path';
import { isRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import type { FileAccess } from './file-access.ts';
import { forbidden, streamChecked } from './guarded-open.ts';

export const FILE_SCHEME = 'tarn-file';

const SERVED_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.ico': 'image/x-icon',
  '.avif': 'image/avif',
  '.pdf': 'application/pdf',
  '.html': 'text/html',
  '.htm': 'text/html',
};

export type FileProtocolHandler = (request: Request) => Promise<Response>;

export interface FileProtocolOptions {
  /**
   * A page of HTML never runs under this scheme: the request is sent on to the address that this
   * gives, or refused where there are no previews.
   */
  readonly openPreview?: (file: string) => Promise<string>;
  /** Answers for the files of servers. */
  readonly remote?: (address: string) => Promise<Response>;
}

export function makeFileProtocolHandler(
  access: FileAccess,
  { openPreview, remote }: FileProtocolOptions = {},
): FileProtocolHandler {
  return async request => {
    if (remote && URL.parse(request.url)?.host === 'remote') return remote(request.url);
    const path = pathFromFileUrl(request.url);
    const file = path === null ? null : await access.resolve(path).catch(() => null);
    const type = file === null ? null : servedType(file);
    if (file === null || type === null) return forbidden();
    if (type === 'text/html') {
      if (!openPreview) return forbidden();
      return new Response(null, { status: 302, headers: { Location: await openPreview(file) } });
    }
    const headers = { 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store' };
    return streamChecked(file, type, headers, await access.roots());
  };
}

export function fileAddress(path: string): string {
  const host = isRemoteWorkspacePath(path) ? 'remote' : 'local';
  return `${FILE_SCHEME}://${host}/${Buffer.from(path).toString('base64url')}`;
}

/** Null for an address that names no file of this computer. */
function pathFromFileUrl(address: string): string | null {
  const url = URL.parse(address);
  if (url?.protocol !== `${FILE_SCHEME}:` || url.host !== 'local') return null;
  const path = Buffer.from(url.pathname.slice(1), 'base64url').toString();
  return path === '' || path.includes('\0') ? null : path;
}

function servedType(file: string): string | null {
  return SERVED_TYPES[extname(file).toLowerCase()] ?? null;
}
