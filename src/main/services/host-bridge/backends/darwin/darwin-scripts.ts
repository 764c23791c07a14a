/** Runs the scripts that drive a Mac, with the interpreter that comes with the system. */
import { join } from 'node:path';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { failure, type HostActionFailure } from '../host-backend.ts';
import { ACCESSIBILITY_MISSING } from '../shared/elements.ts';
import type { FindExecutable } from '../shared/find-executable.ts';
import { type ProcessRun, parseJsonLines, type RunFile } from '../shared/run-file.ts';
import { readAnswer, type ScriptAnswer } from '../shared/script-answers.ts';
import { resolveScriptsDir } from '../shared/scripts-folder.ts';

export type DarwinScript = `darwin-${'ax' | 'input' | 'mask' | 'windows'}.js`;

/** What the system says when the user hasn't allowed us to drive others. */
const NOT_ALLOWED = /-1743|-25211|not allowed assistive access|is not allowed to send keystrokes/i;

interface Options {
  readonly run: RunFile;
  readonly findExecutable: FindExecutable;
  readonly timeoutMs: number;
  readonly scriptsDir?: string | undefined;
  readonly packaged?: boolean | undefined;
}

export class DarwinScripts {
  readonly #options: Options;

  constructor(options: Options) {
    this.#options = options;
  }

  async run(
    script: DarwinScript,
    words: readonly (string | number)[],
    budgetMs = this.#options.timeoutMs,
  ): Promise<ScriptAnswer | HostActionFailure> {
    const run = await this.start(script, words, budgetMs);
    if ('ok' in run) return run;
    const answer = readAnswer(run, script, 'osascript');
    if (answer.ok) return answer;
    const last = parseJsonLines(run.stdout).at(-1);
    const complaint = [last?.error, last?.code, run.stderr].join(' ');
    return NOT_ALLOWED.test(complaint) ? failure(ACCESSIBILITY_MISSING) : answer;
  }

  /** Whatever the run came to; a failure only when there is nothing to run. */
  async start(
    script: DarwinScript,
    words: readonly (string | number)[],
    budgetMs = this.#options.timeoutMs,
  ): Promise<ProcessRun | HostActionFailure> {
    const { run, findExecutable, scriptsDir, packaged } = this.#options;
    const osascript = await findExecutable('osascript');
    if (!osascript) return failure('Не найден osascript: osascript входит в состав macOS');
    try {
      const file = join(await resolveScriptsDir(scriptsDir, packaged), script);
      const line = ['-l', 'JavaScript', file, ...words.map(String)];
      return await run(osascript, line, { timeoutMs: budgetMs });
    } catch (error) {
      return failure(messageOf(error));
    }
  }
}
