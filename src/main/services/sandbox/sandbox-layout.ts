import { type PlatformPath, posix, win32 } from 'node:path';

export type ProcessSandboxName = 'seatbelt' | 'bwrap' | 'process';

export interface ProcessSandboxLayout {
  readonly root: string;
  /** The private home of what runs in the sandbox. */
  readonly storage: string;
  /** Of the engine, with the language servers that it has loaded. */
  readonly cache: string;
}

/** Where the process sandboxes keep their own files in the profile's folder. */
export function processSandboxLayout(
  profileDir: string,
  name: ProcessSandboxName,
  { join }: PlatformPath = process.platform === 'win32' ? win32 : posix,
): ProcessSandboxLayout {
  const root = join(profileDir, 'sandbox', name);
  if (name === 'bwrap') {
    const storage = join(root, 'state');
    return { root, storage, cache: join(storage, 'cache') };
  }
  const storage = join(root, 'home');
  return { root, storage, cache: join(storage, '.cache', 'opencode') };
}
