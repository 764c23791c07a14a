import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { DesktopProgram } from '../../test/support/desktop/desktop-program.ts';
import { startDesktopTools } from '../../test/support/desktop/desktop-tools.ts';
import { Screen } from '../../test/support/desktop/screen.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, timeOf } from './benchmark.ts';

const PICTURES = 30;

/** With a closed window on the screen, which is hidden before the agent gets the picture. */
export const screenshot: Benchmark = {
  name: 'show the screen to an agent',
  reference: 'a bare screenshot program (scrot)',
  async measure(display) {
    using folder = disposableFolder();
    using _vault = new DesktopProgram(display, 'keepassxc', 'Vault');
    using _editor = new DesktopProgram(display, 'editor', 'Letter', '--width=1200');
    const screen = new Screen(display);
    await Promise.all([screen.window('Vault'), screen.window('Letter')]);
    await using tools = await startDesktopTools(display);
    const call = await tools.connect();
    const file = join(folder.path, 'screen.png');
    const env = { ...process.env, DISPLAY: display };
    const takeOurs = async () => {
      const { image, text } = await call('screenshot');
      if (!image) throw new Error(text);
    };
    const takeTheirs = () => promisify(execFile)('scrot', ['-o', file], { env });
    // Not in turns: whoever starts a program is slow for a while, since its memory is then shared.
    const ours = await timesOf(takeOurs);
    const theirs = await timesOf(takeTheirs);
    return ours.map((time, index) => ({ ours: time, reference: theirs[index] ?? Number.NaN }));
  },
};

async function timesOf(take: () => Promise<unknown>): Promise<readonly number[]> {
  const times: number[] = [];
  for (let count = 0; count < PICTURES; count += 1) times.push(await timeOf(take));
  return times;
}
