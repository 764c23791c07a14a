/** Small programs on a display of a test, under the name of any other. */
import { type ChildProcess, spawn } from 'node:child_process';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { disposableFolder } from '../disposable-folder.ts';

export class DesktopProgram implements Disposable {
  readonly #folder = disposableFolder();
  readonly #child: ChildProcess;
  /** What the user has confirmed in it. */
  readonly answer: Promise<string>;

  /** Asks for a line of text, in a window with the title. */
  constructor(display: string, name: string, title: string, ...options: readonly string[]) {
    const program = join(this.#folder.path, name);
    copyFileSync('/usr/bin/zenity', program);
    const args = ['--entry', `--title=${title}`, '--text=Text', ...options];
    const env = { ...process.env, DISPLAY: display, GDK_BACKEND: 'x11', LC_ALL: 'C.UTF-8' };
    this.#child = spawn(program, args, { env, stdio: ['ignore', 'pipe', 'ignore'] });
    let output = '';
    this.#child.stdout?.setEncoding('utf8').on('data', words => {
      output += words;
    });
    this.answer = new Promise(resolve => this.#child.on('close', () => resolve(output.trimEnd())));
  }

  [Symbol.dispose](): void {
    this.#child.kill();
    this.#folder[Symbol.dispose]();
  }
}
