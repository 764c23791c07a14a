/** What the application puts into the image of its virtual machine, besides the system's packages. */
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { prepareEngineConfig } from '../../src/main/services/opencode/engine-home.ts';
import { GUARDED_SHELLS } from '../../src/main/services/opencode/runtime/guarded-shell.ts';
import {
  GUEST_IMAGE_DIR,
  GUEST_MOUNT_ROOT,
  GUEST_WORK_DIR,
} from '../../src/main/services/sandbox/guest-paths.ts';
import { seccompFilter } from '../../src/main/services/sandbox/linux/seccomp-filter.ts';
import { GUEST_SHELLS_DIR } from '../../src/main/services/sandbox/wsl/guest-scripts.ts';

const ROOT = resolve(import.meta.dirname, '../..');

/** `image` is the folder that becomes "/". The engine's program is not among them. */
export async function writeOwnFiles(image: string, version: string): Promise<void> {
  const own = join(image, GUEST_IMAGE_DIR);
  cpSync(join(ROOT, 'sandbox/rootfs'), image, { recursive: true });
  cpSync(join(ROOT, 'docs-toolkit'), join(own, 'docs-toolkit'), {
    recursive: true,
    filter: path => basename(path) !== '__pycache__',
  });
  cpSync(GUARDED_SHELLS, join(image, GUEST_SHELLS_DIR), { recursive: true });
  writeFileSync(join(own, 'manifest.json'), JSON.stringify({ version }));
  writeFileSync(join(own, 'seccomp.bpf'), seccompFilter());
  const configHome = join(own, 'config');
  await prepareEngineConfig({ configHome, configDir: join(configHome, 'opencode') });
  for (const folder of [GUEST_MOUNT_ROOT, GUEST_WORK_DIR]) {
    mkdirSync(join(image, folder), { recursive: true });
  }
}
