/**
 * The program that starts commands with few rights and sets integrity labels. It comes as source text:
 * Windows has a compiler for it, which builds it on the user's computer once for each version.
 */
import { hash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join, win32 } from 'node:path';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { defaultExec } from '../default-launch.ts';
import type { ExecResult, PreflightResult } from '../sandbox-driver.ts';
import { trimDetail } from '../tool-probes.ts';
import { windowsSystemDir } from '../windows-command-line.ts';
import type { WindowsFiles } from './windows-files.ts';

export const WINDOWS_HELPER_SOURCE = join(import.meta.dirname, 'TarnSandboxRun.cs');

const WINDOWS_HELPER_BUILD_TIMEOUT_MS = 120_000;
const NET_FRAMEWORK_COMPILER_VERSION = 'v4.0.30319';
const FRAMEWORKS = ['Framework64', 'Framework'];
const PROGRAM_PREFIX = 'tarn-sandbox-run-';
const DIGEST_CHARS = 12;
const COMPLAINT_MAX = 400;

export interface HelperProgramOptions {
  /** No process of the sandbox may write there. */
  readonly folder: string;
  readonly exec: typeof defaultExec;
  readonly files: WindowsFiles;
  readonly env: NodeJS.ProcessEnv;
  readonly log: (line: string) => void;
}

export class HelperProgram {
  /** The path of the program, which is built when it is missing. */
  readonly path: () => Promise<string>;
  readonly #options: HelperProgramOptions;

  constructor(options: HelperProgramOptions) {
    this.#options = options;
    this.path = singleFlight(() => this.#findOrBuild());
  }

  /** Builds nothing yet. */
  async preflight(): Promise<PreflightResult> {
    const { path } = await this.#source();
    if (await this.#options.files.exists(path)) {
      return { ok: true, reason: null, detail: 'low-integrity token (helper compiled)' };
    }
    const compiler = await this.#compiler();
    if (compiler !== null) {
      const detail = `low-integrity token (helper to compile with ${compiler})`;
      return { ok: true, reason: null, detail };
    }
    const detail =
      'csc.exe of .NET Framework 4 not found (Windows ships it under Microsoft.NET\\Framework64); enable the .NET Framework 4.8 feature';
    return { ok: false, reason: 'tool-missing', detail };
  }

  async #findOrBuild(): Promise<string> {
    const { path, text } = await this.#source();
    if (!(await this.#options.files.exists(path))) await this.#build(text, path);
    return path;
  }

  async #source(): Promise<{ readonly text: string; readonly path: string }> {
    const text = await readFile(WINDOWS_HELPER_SOURCE, 'utf8');
    const digest = hash('sha256', text).slice(0, DIGEST_CHARS);
    return { text, path: win32.join(this.#options.folder, `${PROGRAM_PREFIX}${digest}.exe`) };
  }

  async #build(text: string, path: string): Promise<void> {
    const { folder, exec, files, log } = this.#options;
    const compiler = await this.#compiler();
    if (compiler === null) {
      throw new Error(
        'csc.exe of .NET Framework 4 not found: the Windows process sandbox cannot build its helper',
      );
    }
    const source = win32.join(folder, 'TarnSandboxRun.cs');
    await files.writePrivate(source, text);
    // Under its own name it counts as built: a compiler that was killed must not have left half of it.
    const unfinished = path.replace(/\.exe$/, '.new.exe');
    const options = ['/nologo', '/optimize+', '/target:exe', '/platform:anycpu'];
    const result = await exec([compiler, ...options, `/out:${unfinished}`, source], {
      timeoutMs: WINDOWS_HELPER_BUILD_TIMEOUT_MS,
    });
    if (result.code !== 0) {
      throw new Error(`helper build failed: ${complaintOf(result, COMPLAINT_MAX)}`);
    }
    await files.move(unfinished, path);
    await this.#removeEarlier(path);
    log(`process sandbox: helper built at ${path}`);
  }

  async #removeEarlier(path: string): Promise<void> {
    const { folder, files, log } = this.#options;
    for (const name of await files.list(folder)) {
      const earlier = win32.join(folder, name);
      const isProgram = name.startsWith(PROGRAM_PREFIX) && name.endsWith('.exe');
      if (!isProgram || earlier === path) continue;
      // Windows keeps a program that still runs.
      await files.remove(earlier).catch(error => log(`process sandbox: ${messageOf(error)}`));
    }
  }

  async #compiler(): Promise<string | null> {
    const { env, files } = this.#options;
    for (const framework of FRAMEWORKS) {
      const folder = win32.join(windowsSystemDir(env), 'Microsoft.NET', framework);
      const compiler = win32.join(folder, NET_FRAMEWORK_COMPILER_VERSION, 'csc.exe');
      if (await files.exists(compiler)) return compiler;
    }
    return null;
  }
}

/** What a program says about its failure. */
export function complaintOf({ stdout, stderr }: ExecResult, maximum?: number): string {
  return trimDetail(stderr, maximum) || trimDetail(stdout, maximum);
}
