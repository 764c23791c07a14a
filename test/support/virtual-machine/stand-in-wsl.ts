/** The Windows program that runs virtual machines, played on Linux for one test. */
import { execFileSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { chownSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { writeOwnFiles } from '../../../scripts/image/own-files.ts';
import { resolveHostOpencode } from '../../../src/main/services/opencode/engine-program.ts';
import { GUARDED_SHELLS } from '../../../src/main/services/opencode/runtime/guarded-shell.ts';
import { execCollect } from '../../../src/main/services/sandbox/child-process.ts';
import type { ResolvedRootfs } from '../../../src/main/services/sandbox/image/resolve-rootfs.ts';
import {
  WslDriver,
  type WslDriverOptions,
} from '../../../src/main/services/sandbox/wsl/wsl-driver.ts';
import { temporaryFolder } from '../temporary-folder.ts';

const ROOT = resolve(import.meta.dirname, '../../..');
const DISTRIBUTION = 'TarnTest';

export interface WslTrouble {
  /** The option of the call that fails, such as "--status". */
  readonly call: string;
  readonly code?: number;
  readonly says?: string;
}

/** Puts the stand-in first on the PATH. Virtual machines end with the test. */
export function standInWsl() {
  const state = temporaryFolder();
  const program = join(ROOT, 'stand-ins/wsl');
  vi.stubEnv('PATH', [program, process.env.PATH].join(delimiter));
  vi.stubEnv('WSL_STAND_IN', state);
  onTestFinished(async () => {
    await execCollect(['wsl.exe', '--terminate', DISTRIBUTION]);
    vi.unstubAllEnvs();
  });
  const trouble = join(state, 'trouble');
  return {
    state,
    fail({ call, code = 1, says = '' }: WslTrouble) {
      writeFileSync(trouble, [call, code, says].join('\n'));
    },
    /** With the application's own files; the packages are those of this computer. */
    async image(version = '1'): Promise<ResolvedRootfs> {
      const root = join(state, `image-${version}`);
      await writeOwnFiles(root, version);
      for (const folder of ['home/agent', 'var/tmp', 'usr']) {
        mkdirSync(join(root, folder), { recursive: true });
      }
      for (const name of ['bin', 'sbin', 'lib', 'lib64'])
        symlinkSync(`usr/${name}`, join(root, name));
      writeFileSync(
        join(root, 'etc/passwd'),
        'root:x:0:0::/:/bin/bash\nagent:x:1000:1000::/home/agent:/bin/bash\n',
      );
      writeFileSync(join(root, 'etc/group'), 'root:x:0:\nagent:x:1000:\n');
      const engine = await resolveHostOpencode({
        packaged: false,
        resourcesPath: ROOT,
        appRoot: ROOT,
      });
      const lent = {
        '/usr': '/usr',
        '/etc/alternatives': '/etc/alternatives',
        [engine?.path ?? '']: '/opt/tarn/bin/opencode',
      };
      writeFileSync(
        join(state, 'lent'),
        Object.entries(lent)
          .map(each => `${each.join('\t')}\n`)
          .join(''),
      );
      const path = join(state, `image-${version}.tar.gz`);
      chownSync(join(root, 'home/agent'), 1000, 1000);
      execFileSync('tar', ['-czf', path, '-C', root, '.']);
      return { path, sha256: hash('sha256', readFileSync(path)) };
    },
    driver(image: ResolvedRootfs, options: Partial<WslDriverOptions> = {}): WslDriver {
      return new WslDriver({
        distro: DISTRIBUTION,
        installDir: join(state, 'disk'),
        workdir: join(state, 'work'),
        scripts: {
          helper: join(ROOT, 'sandbox/rootfs/opt/tarn/bin/tarn-sandbox'),
          shells: GUARDED_SHELLS,
        },
        rootfs: async () => image,
        imageVersion: async () => null,
        platform: 'win32',
        log() {},
        ...options,
      });
    },
  };
}
