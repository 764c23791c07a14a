import { spawn } from 'node:child_process';

/** The npm that runs this script, or the one on the PATH when somebody starts it by hand. */
export function startNpm(words, options) {
  const npm = process.env.npm_execpath;
  return npm
    ? spawn(process.execPath, [npm, ...words], options)
    : spawn(`npm ${words.join(' ')}`, { ...options, shell: true });
}
