/** When two paths mean the same place, and when one lies inside a folder. */
import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join, posix, resolve } from 'node:path';

type Platform = NodeJS.Platform;

/** No system follows more in a row. */
const LINKS_MAX = 40;

/**
 * The form in which paths are compared: "/" between the names, no dot segments, no "/" at the end.
 * Null for a path that climbs above its start.
 */
export function comparable(path: string, platform: Platform): string | null {
  const unified = path.replace(separatorsOf(path, platform), '/');
  const root = /^(?:[a-z]:)?\//i.exec(unified)?.[0] ?? '';
  const rest = posix.normalize(unified.slice(root.length)).replace(/\/$/, '');
  if (rest === '..' || rest.startsWith('../')) return null;
  const joined = `${root}${rest === '.' ? '' : rest}`.replace(/\/$/, '');
  return pathCaseKey(joined, platform);
}

/** A folder is inside itself. Nothing is inside the root of a POSIX system. */
export function isInside(
  child: string,
  parent: string,
  platform: Platform = process.platform,
): boolean {
  const folder = comparable(parent, platform);
  const path = comparable(child, platform);
  if (!folder || path === null) return false;
  return path === folder || path.startsWith(`${folder}/`);
}

export function isInsideAny(
  child: string,
  parents: readonly string[],
  platform: Platform = process.platform,
): boolean {
  return parents.some(parent => isInside(child, parent, platform));
}

/** The key of a path in a map: only Linux tells letter cases apart. */
export function pathCaseKey(path: string, platform: Platform = process.platform): string {
  return platform === 'linux' ? path : path.toLowerCase();
}

/** The real path; the path itself when nothing is there. */
export function canonicalPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}

/** The real path of what may not exist yet, also where a link leads to something that is missing. */
export function realPlace(path: string): string {
  return placeBehind(resolve(path), LINKS_MAX);
}

function placeBehind(path: string, links: number): string {
  try {
    return realpathSync.native(path);
  } catch {
    const parent = dirname(path);
    if (parent === path) return path;
    const place = join(placeBehind(parent, links), basename(path));
    const target = links > 0 ? linkTarget(place) : null;
    return target === null ? place : placeBehind(resolve(dirname(place), target), links - 1);
  }
}

function linkTarget(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}

/**
 * A backslash is a letter like any other in the names of a POSIX system: there "/work\notes" lies
 * beside "/work", not in it.
 */
function separatorsOf(path: string, platform: Platform): RegExp {
  return platform !== 'win32' && path.startsWith('/') ? /\/+/g : /[\\/]+/g;
}
