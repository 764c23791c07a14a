/** Keeps an agent engine that somebody has changed from running on this computer. */
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import { type EngineBinary, resolveHostOpencode } from '../../services/opencode/engine-program.ts';
import { signedBySameSigner } from '../../services/opencode/same-signer.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface BinaryCheck {
  /** The engine's program, once it is checked; null when there is none that may run. */
  hostBinary(): Promise<string | null>;
  /** Checks again; null when there is no program. */
  reverifyBinary(): Promise<EngineBinary['checksum'] | null>;
}

/** The first check waits until somebody asks: it reads the whole program. */
export function createBinaryCheck(
  platform: Pick<ShellPlatform, 'packaged' | 'appPath' | 'resourcesPath'>,
): BinaryCheck {
  let latest: Promise<EngineBinary | null> | undefined;
  const startCheck = () => {
    latest = checked(platform);
    return latest;
  };
  return {
    async hostBinary() {
      const binary = await (latest ?? startCheck());
      return binary && binary.checksum !== 'mismatch' ? binary.path : null;
    },
    reverifyBinary: async () => (await startCheck())?.checksum ?? null,
  };
}

async function checked({
  packaged,
  appPath,
  resourcesPath,
}: Parameters<typeof createBinaryCheck>[0]): Promise<EngineBinary | null> {
  try {
    const binary = await resolveHostOpencode({
      packaged,
      resourcesPath,
      appRoot: appPath,
      sameSigner: program => signedBySameSigner(program, process.execPath),
    });
    if (binary?.checksum === 'mismatch') {
      log('WARNING: host engine binary checksum mismatch; the host driver is disabled');
    } else if (binary) {
      log(`engine binary ${binary.checksum}: ${binary.path}`);
    }
    return binary;
  } catch (error) {
    log(`engine binary check failed: ${messageOf(error)}`);
    return null;
  }
}
