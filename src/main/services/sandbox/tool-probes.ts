/** What the preflight checks of the drivers ask of this computer and its programs. */
import { mkdir, statfs } from 'node:fs/promises';
import { cutText } from '../../../shared/plain-text.ts';
import type { ExecResult } from './sandbox-driver.ts';

const DETAIL_MAX = 300;

export type Version = readonly [major: number, minor: number, patch: number];

/** The first version that stands in the text. */
export function parseVersion(text: string): Version | null {
  const found = /(\d+)\.(\d+)(?:\.(\d+))?/.exec(text);
  return found && [Number(found[1]), Number(found[2]), Number(found[3] ?? 0)];
}

export function versionAtLeast(actual: Version | null, minimum: Version): boolean {
  if (!actual) return false;
  const difference = actual.map((part, at) => part - (minimum[at] ?? 0)).find(part => part !== 0);
  return (difference ?? 0) >= 0;
}

/** Null when it can't be told. */
export async function freeSpaceMb(folder: string): Promise<number | null> {
  try {
    await mkdir(folder, { recursive: true });
    const { bavail, bsize } = await statfs(folder);
    return Math.floor((bavail * bsize) / 1024 ** 2);
  } catch {
    return null;
  }
}

export function trimDetail(text: string, maximum = DETAIL_MAX): string {
  return cutText(text.trim(), maximum);
}

export function isMissingTool({ code, timedOut, stderr }: ExecResult): boolean {
  return code === null && !timedOut && /enoent|not found/i.test(stderr);
}
