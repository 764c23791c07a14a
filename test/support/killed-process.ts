import { spawn } from 'node:child_process';
import { once } from 'node:events';

/**
 * Runs a module's text in a process of its own. Once that has said something, does what is asked
 * beside it, kills it without warning and gives all that it said.
 */
export async function killInTheMidst(
  script: string,
  meanwhile: () => void | Promise<void>,
): Promise<string> {
  const child = spawn(process.execPath, ['--input-type=module', '--eval', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const closed = once(child, 'close');
  let output = '';
  child.stdout.setEncoding('utf8').on('data', text => {
    output += text;
  });
  try {
    await Promise.race([once(child.stdout, 'data'), closed]);
    await meanwhile();
  } finally {
    child.kill('SIGKILL');
    await closed;
  }
  return output;
}
