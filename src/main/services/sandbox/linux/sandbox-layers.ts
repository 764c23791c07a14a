/** Which of the sandbox's layers this computer has, found out by using them. */
import type { defaultExec } from '../default-launch.ts';
import type { ExecResult, PreflightResult, UnsupportedReason } from '../sandbox-driver.ts';
import {
  isMissingTool,
  parseVersion,
  trimDetail,
  type Version,
  versionAtLeast,
} from '../tool-probes.ts';
import { SECCOMP_FILTER_ENV, SECCOMP_LAUNCHER } from './guest-wrapper.ts';
import { landlockArgs } from './landlock.ts';

const BWRAP_MIN_VERSION: Version = [0, 4, 0];
const SETPRIV_MIN_VERSION: Version = [2, 40, 0];
const PREFLIGHT_PROBE_TIMEOUT_MS = 15_000;
const LANDLOCK_PROBE_TIMEOUT_MS = 10_000;
/** A computer that is short of memory for a moment refuses the filter, too. */
const SECCOMP_ATTEMPTS = 2;
const PROBE_DETAIL_MAX = 160;
const NAMESPACES = ['--ro-bind', '/', '/', '--unshare-all'];

export interface LayerOptions {
  readonly exec: typeof defaultExec;
  readonly log: (line: string) => void;
  readonly platform: NodeJS.Platform;
  /** Writes the filter, and gives its file. */
  readonly writeFilter: () => Promise<string>;
}

export class SandboxLayers {
  readonly #options: LayerOptions;
  #seccomp: Promise<string | null> | null = null;
  #landlock: Promise<boolean> | null = null;

  constructor(options: LayerOptions) {
    this.#options = options;
  }

  async preflight(): Promise<PreflightResult> {
    if (this.#options.platform !== 'linux') {
      return missing('tool-missing', 'bubblewrap driver is Linux only');
    }
    const bwrap = await this.#probe(['bwrap', '--version']);
    if (isMissingTool(bwrap)) {
      return missing('tool-missing', `bwrap not found: ${installHint('bubblewrap socat')}`);
    }
    if (bwrap.code !== 0) {
      return missing('unknown', trimDetail(complaintOf(bwrap)) || 'bwrap --version failed');
    }
    const version = bwrap.stdout;
    if (!versionAtLeast(parseVersion(version), BWRAP_MIN_VERSION)) {
      const found = trimDetail(version, 40);
      return missing(
        'tool-missing',
        `bubblewrap ${BWRAP_MIN_VERSION.join('.')}+ required (found ${found})`,
      );
    }
    if (isMissingTool(await this.#probe(['socat', '-V']))) {
      const hint = installHint('socat');
      return missing(
        'tool-missing',
        `socat not found (the sandbox reaches the app through it): ${hint}`,
      );
    }
    const namespaces = await this.#probe(['bwrap', ...NAMESPACES, '--', '/bin/true']);
    if (namespaces.code !== 0) {
      const complaint = trimDetail(complaintOf(namespaces), 200);
      return missing(
        'unknown',
        `bwrap cannot create namespaces (unprivileged user namespaces disabled or restricted by AppArmor?): ${complaint}`,
      );
    }
    const refusal = await this.seccompRefusal();
    if (refusal !== null) {
      return missing('unknown', `the kernel refused the sandbox's seccomp filter: ${refusal}`);
    }
    const landlock = (await this.hasLandlock()) ? 'Landlock via setpriv' : 'no Landlock';
    const detail = `${trimDetail(version, 60)}, socat, seccomp, ${landlock}`;
    return { ok: true, reason: null, detail };
  }

  /** Why the kernel doesn't take the filter; null when it does. Without the filter nothing runs. */
  seccompRefusal(): Promise<string | null> {
    this.#seccomp ??= this.#probeSeccomp();
    return this.#seccomp;
  }

  hasLandlock(): Promise<boolean> {
    this.#landlock ??= this.#probeLandlock();
    return this.#landlock;
  }

  forgetSeccomp(): void {
    this.#seccomp = null;
  }

  async #probeSeccomp(): Promise<string | null> {
    let refusal = '';
    for (let attempt = 0; attempt < SECCOMP_ATTEMPTS; attempt += 1) {
      const command = ['bash', '--norc', '-c', SECCOMP_LAUNCHER, 'tarn-bwrap', ...NAMESPACES];
      const result = await this.#probe([...command, '--seccomp', '3', '--', '/bin/true'], {
        [SECCOMP_FILTER_ENV]: await this.#options.writeFilter(),
      });
      if (result.code === 0) return null;
      refusal = trimDetail(complaintOf(result), PROBE_DETAIL_MAX) || `exit code ${result.code}`;
    }
    this.#options.log(
      `bwrap: the seccomp filter was refused, the process sandbox is unavailable: ${refusal}`,
    );
    return refusal;
  }

  async #probeLandlock(): Promise<boolean> {
    const { exec, log } = this.#options;
    const timeoutMs = LANDLOCK_PROBE_TIMEOUT_MS;
    const version = await exec(['setpriv', '--version'], { timeoutMs });
    if (version.code !== 0 || !versionAtLeast(parseVersion(version.stdout), SETPRIV_MIN_VERSION)) {
      return false;
    }
    const readable = [
      { path: '/usr' },
      { path: '/bin' },
      { path: '/lib' },
      { path: '/etc/passwd', file: true },
    ];
    const fence = landlockArgs(readable, [{ path: '/tmp' }]);
    const result = await exec([...fence, '/bin/true'], { timeoutMs });
    if (result.code === 0) return true;
    const complaint = trimDetail(complaintOf(result), PROBE_DETAIL_MAX);
    log(`bwrap: Landlock disabled, setpriv probe failed: ${complaint}`);
    return false;
  }

  #probe(command: readonly string[], env: Readonly<Record<string, string>> = {}) {
    return this.#options.exec(command, { env, timeoutMs: PREFLIGHT_PROBE_TIMEOUT_MS });
  }
}

function missing(reason: UnsupportedReason, detail: string): PreflightResult {
  return { ok: false, reason, detail };
}

function complaintOf({ stderr, stdout }: ExecResult): string {
  return stderr.trim() || stdout;
}

function installHint(packages: string): string {
  return ['apt install', 'dnf install', 'pacman -S']
    .map(install => `\`sudo ${install} ${packages}\``)
    .join(' / ');
}
