/** Where the user's folders appear in the virtual machine. */
import { createHash } from 'node:crypto';
import path, { type PlatformPath, win32 } from 'node:path';

const NAME_MAX = 40;

/** Readable, and of its own for every path. Windows doesn't tell letter cases apart. */
export function slugFor(hostPath: string): string {
  const name = win32
    .basename(hostPath)
    .replace(/[^A-Za-z0-9._-]+/g, '-')
    .replace(/\.{2,}/g, '.')
    .replace(/^-+|-+$/g, '');
  const digest = createHash('sha1').update(hostPath.toLowerCase()).digest('hex');
  return `${(name || 'folder').slice(0, NAME_MAX)}-${digest.slice(0, 8)}`;
}

/** What follows the folder in a path that lies in it, in the path's own letter case. */
export function relativeBelow(child: string, parent: string): string {
  return withSlashes(child).slice(withSlashes(parent).length).replace(/^\/+/, '');
}

/** Null for a path that leads out of the folder again. */
export function underHost(
  root: string,
  guestRest: string,
  { join }: PlatformPath = path,
): string | null {
  const parts = guestRest.split(/[\\/]+/).filter(part => part !== '');
  return parts.includes('..') ? null : join(root, ...parts);
}

function withSlashes(text: string): string {
  return text.replace(/[\\/]+/g, '/').replace(/\/$/, '');
}
