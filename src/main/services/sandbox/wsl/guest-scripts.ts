/** The scripts of the application in the virtual machine. They follow its version, not the image's. */
import { hash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { GUEST_IMAGE_DIR, guestImageProgram } from '../guest-paths.ts';
import type { WslDistribution } from './wsl-distribution.ts';

const GUEST_SCRIPTS = ['tarn-sandbox', 'tarn-browser-mcp'];
/** The engine runs the agent's commands in it. It asks for leave by the other one. */
const SHELLS = ['bash', 'ask-leave'];
export const GUEST_SHELLS_DIR = `${GUEST_IMAGE_DIR}/shells`;
const DIGEST_TIMEOUT_MS = 30_000;

export interface GuestScriptPlaces {
  /** The program "tarn-sandbox"; the others lie beside it. */
  readonly helper: string;
  /** The folder of the guarded shells. */
  readonly shells: string;
}

/** Writes those that differ. */
export async function installGuestScripts(
  distribution: WslDistribution,
  { helper, shells }: GuestScriptPlaces,
  log: (line: string) => void,
): Promise<void> {
  const scripts = [
    ...GUEST_SCRIPTS.map(name => ({
      name,
      source: join(dirname(helper), name),
      path: guestImageProgram(name),
    })),
    ...SHELLS.map(name => ({
      name,
      source: join(shells, name),
      path: `${GUEST_SHELLS_DIR}/${name}`,
    })),
  ];
  const digests = await installedDigests(
    distribution,
    scripts.map(({ path }) => path),
  );
  for (const { name, source, path } of scripts) {
    const script = await readFile(source, 'utf8').catch(tolerateMissing);
    if (script === null) continue;
    // A checkout on Windows may have changed the line ends, which Linux doesn't take.
    const text = script.replaceAll('\r\n', '\n');
    if (digests.get(path) === hash('sha256', text)) continue;
    await distribution.writeFile(path, text, '755');
    log(`guest script ${name} updated`);
  }
}

/** By their paths; what is missing has none. */
async function installedDigests(
  distribution: WslDistribution,
  paths: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  const command = ['/usr/bin/sha256sum', ...paths];
  const { stdout } = await distribution.admin(command, DIGEST_TIMEOUT_MS);
  const lines = stdout.matchAll(/^([\da-f]{64}) [ *](.+?)\r?$/gm);
  return new Map(Array.from(lines, ([, digest = '', path = '']) => [path, digest]));
}
