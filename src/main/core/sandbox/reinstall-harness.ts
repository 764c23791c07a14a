/** Gives the agent engine a fresh start when its own files on this computer have gone wrong. */
import { rm } from 'node:fs/promises';
import { relative, sep } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { plainDirectory, UnsafeDirectoryError } from '../../services/files/plain-directory.ts';
import { engineHome } from '../../services/opencode/engine-home.ts';
import type { HostServices } from '../host-services/host-services.ts';

export interface HarnessReinstall {
  readonly busy: () => boolean;
  /** Stops the engine and its environment. */
  readonly stop: () => Promise<void>;
  readonly verify: HostServices['reverifyBinary'];
  /** The profile's folder. */
  readonly profile: string;
  readonly log: (line: string) => void;
}

export async function reinstallHarness(harness: HarnessReinstall): Promise<void> {
  const { stop, verify, profile, log } = harness;
  // A task may start during each of the waits, and would lose its files.
  assertIdle();
  await stop();
  assertIdle();
  const checksum = await verify();
  if (checksum === null) throw new VerdalError('harness-binary-missing');
  if (checksum === 'mismatch') throw new VerdalError('harness-binary-mismatch');
  assertIdle();
  // What the engine fills by itself; the user's sessions stay.
  const { configHome, cacheHome } = engineHome(profile);
  for (const folder of [configHome, cacheHome]) await removeFolder(profile, folder, log);
  log(`harness: reinstalled (binary ${checksum})`);

  function assertIdle(): void {
    if (harness.busy()) throw new VerdalError('harness-busy');
  }
}

async function removeFolder(
  profile: string,
  folder: string,
  log: (line: string) => void,
): Promise<void> {
  try {
    const parts = relative(profile, folder).split(sep);
    if ((await plainDirectory(profile, parts)) === null) return;
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    log(`harness: removed ${folder}`);
  } catch (error) {
    if (!(error instanceof UnsafeDirectoryError)) throw error;
    log(`harness: kept ${error.path}: not a plain folder`);
    throw new VerdalError('harness-folder-unsafe', undefined, { cause: error });
  }
}
