/** The file operations of the process sandboxes, which nobody else on this computer may read. */
import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';

export interface SandboxFiles {
  makeFolder(path: string): Promise<void>;
  /** With all that is in it; what is missing is fine. */
  remove(path: string): Promise<void>;
  /** Whoever reads the file finds the old or the new one as a whole. */
  writePrivate(path: string, content: string | Uint8Array): Promise<void>;
}

export const nodeFs: SandboxFiles = {
  async makeFolder(path) {
    await mkdir(path, { recursive: true });
  },
  async remove(path) {
    await rm(path, { recursive: true, force: true });
  },
  async writePrivate(path, content) {
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    await writeFileAtomic(path, content);
  },
};
