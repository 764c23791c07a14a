/**
 * Keeps a folder that was granted from becoming another one before the virtual machine gets it.
 * Windows lets ordinary programs put a link in a folder's place.
 */
import { realpath } from 'node:fs/promises';
import type { Mount } from '../sandbox-driver.ts';
import {
  assertMountGrantable,
  assertWindowsPath,
  type GrantScope,
  grantScopeFromEnv,
  windowsPathOf,
} from '../windows-grants.ts';

const PLACE = 'WSL virtual machine';

export interface WindowsFoldersOptions {
  /** The profile's folder. */
  readonly dataDir: string;
  readonly env?: NodeJS.ProcessEnv;
  /** Sees through links, junctions and short names. */
  readonly resolve?: (path: string) => Promise<string>;
}

export class WindowsFolders {
  readonly #dataDir: string;
  readonly #scope: GrantScope;
  readonly #resolve: (path: string) => Promise<string>;
  /** The checked paths behind which something was found. */
  readonly #found = new Set<string>();

  constructor({ dataDir, env = process.env, resolve = realpath }: WindowsFoldersOptions) {
    this.#dataDir = dataDir;
    this.#scope = grantScopeFromEnv(env, dataDir);
    this.#resolve = resolve;
  }

  /** Gives the grant with its real path. Fails when either path may not be granted. */
  async check(mount: Mount): Promise<Mount> {
    const named = { ...mount, hostPath: assertWindowsPath(mount.hostPath, 'mount') };
    this.#assertGrantable(named);
    const path = await this.#realPath(named.hostPath);
    if (path === null) {
      this.#found.delete(named.hostPath);
      return named;
    }
    this.#found.add(path);
    const real = { ...mount, hostPath: path };
    this.#assertGrantable(real);
    return real;
  }

  /** Right before the mount, for a grant that was checked. */
  async assertUnchanged({ hostPath }: Mount): Promise<void> {
    const path = await this.#realPath(hostPath);
    if (path === null) {
      if (!this.#found.has(hostPath)) return;
      throw new Error(
        `grant ${hostPath} can no longer be resolved; remove the link in its place and start again`,
      );
    }
    if (path === hostPath) return;
    throw new Error(
      `grant ${hostPath} was replaced by a link to ${path} since the check; remove the link and start again`,
    );
  }

  #assertGrantable(mount: Mount): void {
    assertMountGrantable(mount, this.#scope, this.#dataDir, PLACE);
  }

  /** Null also for a drive of the network, whose real path begins with the name of a computer. */
  async #realPath(path: string): Promise<string | null> {
    return windowsPathOf(await this.#resolve(path).catch(() => undefined));
  }
}
