/** Finds the agent engine's program on this computer, and tells whether it is the one we ship. */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { OPENCODE_CHECKSUMS } from '../../../shared/build-settings.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { programDigest } from './program-digest.ts';

export interface EngineBinary {
  readonly path: string;
  /**
   * "signed": it differs from what we ship, but whoever signed the application signed it too.
   * "unknown": nothing is known to compare it with.
   */
  readonly checksum: 'verified' | 'mismatch' | 'signed' | 'unknown';
}

export type Verification =
  | { readonly status: 'verified' | 'mismatch'; readonly sha256: string }
  | { readonly status: 'unknown' };

export interface ComputerKind {
  readonly platform?: NodeJS.Platform;
  readonly arch?: NodeJS.Architecture;
}

export interface EngineSearch extends ComputerKind {
  readonly packaged: boolean;
  readonly resourcesPath: string;
  /** The folder of the application's code. */
  readonly appRoot: string;
  readonly sameSigner?: (program: string) => Promise<boolean>;
}

/** Null when no program is there. */
export async function resolveHostOpencode(search: EngineSearch): Promise<EngineBinary | null> {
  const path = (await candidates(search)).find(existsSync);
  if (path === undefined) return null;
  const { status } = await verifyHostOpencode({ ...search, path });
  const { packaged, sameSigner } = search;
  if (status !== 'mismatch' || !packaged || !sameSigner) return { path, checksum: status };
  const signed = await sameSigner(path).catch(() => false);
  return { path, checksum: signed ? 'signed' : 'mismatch' };
}

/**
 * A program of a guest is no file of this computer, and stays unknown. One that can't be read fails:
 * it could run all the same.
 */
export async function verifyHostOpencode({
  path,
  platform = process.platform,
  arch = process.arch,
}: ComputerKind & { readonly path: string }): Promise<Verification> {
  const expected = OPENCODE_CHECKSUMS[`${platform}-${arch}`];
  if (!expected) return { status: 'unknown' };
  const sha256 = await programDigest(path).catch(tolerateMissing);
  if (!sha256) return { status: 'unknown' };
  return { status: expected.includes(sha256) ? 'verified' : 'mismatch', sha256 };
}

async function candidates(search: EngineSearch): Promise<readonly string[]> {
  const { platform = process.platform, arch = process.arch, packaged, appRoot } = search;
  const extension = platform === 'win32' ? '.exe' : '';
  const shipped = join(search.resourcesPath, 'engine', `tarn-agent${extension}`);
  if (packaged) return [shipped];
  const builds = await buildsFor(platform, arch);
  const folders = [appRoot, dirname(appRoot), dirname(dirname(appRoot))];
  const installed = folders.flatMap(folder =>
    builds.map(build => join(folder, 'node_modules', build, 'bin', `opencode${extension}`)),
  );
  return [...installed, shipped];
}

/** The engine's packages with a program for this computer, the best first. */
async function buildsFor(
  platform: NodeJS.Platform,
  arch: NodeJS.Architecture,
): Promise<readonly string[]> {
  const build = `opencode-${platform === 'win32' ? 'windows' : platform}-${arch}`;
  if (arch !== 'x64') return [build];
  const builds = [build, `${build}-baseline`];
  return (await lacksAvx2()) ? builds.toReversed() : builds;
}

/** Without these instructions of newer processors only the "baseline" builds run. */
async function lacksAvx2(): Promise<boolean> {
  // Other systems don't tell so cheaply, and the computers that they still run on have them.
  const processor = await readFile('/proc/cpuinfo', 'utf8').catch(() => 'avx2');
  return !/\bavx2\b/.test(processor);
}
