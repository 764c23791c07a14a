/** Runs the scripts that drive Windows, with the PowerShell that comes with it. */
import { join } from 'node:path';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { failure, type HostActionFailure } from '../host-backend.ts';
import type { FindExecutable } from '../shared/find-executable.ts';
import type { ProcessRun, RunFile } from '../shared/run-file.ts';
import { readAnswer, type ScriptAnswer } from '../shared/script-answers.ts';
import { resolveScriptsDir } from '../shared/scripts-folder.ts';

export type Win32Script = `${'input' | 'screenshot' | 'uia-element' | 'windows'}.ps1`;
export type ScriptParameters = Readonly<Record<string, string | number | boolean>>;

export const POWERSHELL_HINT =
  'Windows PowerShell 5.1 входит в состав Windows; проверьте, что powershell.exe доступен в PATH';

export interface Command {
  readonly program: string;
  readonly words: readonly string[];
}

interface Options {
  readonly powershell: string;
  readonly run: RunFile;
  readonly findExecutable: FindExecutable;
  readonly timeoutMs: number;
  readonly scriptsDir?: string | undefined;
  readonly packaged?: boolean | undefined;
}

export class PowerShellScripts {
  readonly #options: Options;

  constructor(options: Options) {
    this.#options = options;
  }

  async run(
    script: Win32Script,
    parameters: ScriptParameters,
    budgetMs = this.#options.timeoutMs,
  ): Promise<ScriptAnswer | HostActionFailure> {
    const run = await this.start(script, parameters, budgetMs);
    return 'ok' in run ? run : readAnswer(run, script, 'powershell.exe', POWERSHELL_HINT);
  }

  /** Whatever the run came to; a failure only when there is nothing to run. */
  async start(
    script: Win32Script,
    parameters: ScriptParameters,
    budgetMs = this.#options.timeoutMs,
  ): Promise<ProcessRun | HostActionFailure> {
    const command = await this.command(script, parameters);
    if ('ok' in command) return command;
    return this.#options.run(command.program, command.words, { timeoutMs: budgetMs });
  }

  async command(
    script: Win32Script,
    parameters: ScriptParameters,
  ): Promise<Command | HostActionFailure> {
    const { powershell, findExecutable, scriptsDir, packaged } = this.#options;
    const program = await findExecutable(powershell);
    if (!program) return failure(`Не найден ${powershell}: ${POWERSHELL_HINT}`);
    try {
      const file = join(await resolveScriptsDir(scriptsDir, packaged), script);
      return { program, words: buildPowerShellArgs(file, parameters) };
    } catch (error) {
      return failure(messageOf(error));
    }
  }
}

/** No shell reads this line, and the scripts bind each value to a typed parameter. */
function buildPowerShellArgs(script: string, parameters: ScriptParameters): string[] {
  const words = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', script];
  for (const [name, value] of Object.entries(parameters)) {
    if (!/^[a-z][a-z0-9]*$/i.test(name)) {
      throw new Error(`Invalid PowerShell parameter name: ${name}`);
    }
    if (typeof value === 'number' && !Number.isFinite(value)) {
      throw new Error(`Non-finite value for PowerShell parameter ${name}`);
    }
    if (value === false) continue;
    words.push(`-${name}`);
    if (value !== true) words.push(String(value));
  }
  return words;
}
