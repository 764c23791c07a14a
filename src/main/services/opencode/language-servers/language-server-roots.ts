/** Where engines keep the language servers that they have downloaded. */
import { join } from 'node:path';
import { type ProcessSandboxName, processSandboxLayout } from '../../sandbox/sandbox-layout.ts';
import { engineHome } from '../engine-home.ts';

export interface LanguageServerRoot {
  /** The folder that only this application writes to, down to the first of an agent's. */
  readonly profile: string;
  /** The engine's cache below it. */
  readonly cache: string;
}

export interface LanguageServerRoots {
  /** Of engines without a sandbox. */
  readonly host: LanguageServerRoot;
  readonly all: readonly LanguageServerRoot[];
}

const SANDBOXES: readonly ProcessSandboxName[] = ['seatbelt', 'bwrap', 'process'];

export function languageServerRoots(profile: string): LanguageServerRoots {
  const host = { profile, cache: join(engineHome(profile).cacheHome, 'opencode') };
  const sandboxes = SANDBOXES.map(name => ({
    profile,
    cache: processSandboxLayout(profile, name).cache,
  }));
  return { host, all: [host, ...sandboxes] };
}
