/** Outside programs that take part in the making of a package. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

export const root = join(import.meta.dirname, '../..');

export async function run(program: string, args: readonly string[], folder = root): Promise<void> {
  // The version of the package is not the one that npm knows.
  const env = { ...process.env, npm_package_version: undefined };
  const child = spawn(program, args, { cwd: folder, stdio: 'inherit', env });
  const [code] = await once(child, 'close');
  if (code !== 0) throw new Error(`${program} failed with ${code}`);
}

/** The commit that is being packed, in 12 digits; empty outside a repository. */
export async function sourceRevision(): Promise<string> {
  const child = spawn('git', ['rev-parse', '--short=12', 'HEAD'], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  child.on('error', () => {});
  return (await text(child.stdout)).trim();
}
