import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Changes the disk step by step, and ends the process without warning after one of them. */
const KILLING = `
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
let left = Number(process.argv[1]);
const counted = () => {
  left -= 1;
  if (left === 0) process.kill(process.pid, 'SIGKILL');
};
for (const name of ['open', 'rename', 'link', 'rm', 'mkdir']) {
  const own = fs.promises[name];
  fs.promises[name] = async (path, ...rest) => {
    const result = await own(path, ...rest);
    // Flags that are numbers only read.
    if (name !== 'open' || ['wx', 'a'].includes(rest[0])) counted();
    return result;
  };
}
const { renameSync } = fs;
fs.renameSync = (...paths) => {
  renameSync(...paths);
  counted();
};
syncBuiltinESMExports();
`;

/** Runs a module's text in a process that ends after so many changes of the disk; false when it needs fewer. */
export async function killedAfterStep(step: number, script: string): Promise<boolean> {
  const words = ['--input-type=module', '--eval', KILLING + script, String(step)];
  const child = spawn(process.execPath, words, { stdio: ['ignore', 'ignore', 'inherit'] });
  const [code, signal] = await once(child, 'close');
  if (signal === null && code !== 0) throw new Error(`The process has failed: ${code}`);
  return signal === 'SIGKILL';
}
