/**
 * `npm start`: builds the pages when they changed, then runs the application until it ends. What
 * follows `--` on the command line goes to the application.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { startVirtualDisplay } from '../src/shell/system/virtual-display.ts';
import { buildPages } from './build.ts';

await buildPages();

const needsDisplay =
  process.platform === 'linux' && !process.env.DISPLAY && !process.env.TARN_VERDAL_BACKGROUND;
if (needsDisplay) console.log('There is no display here: the window opens on a virtual one.');
const display = needsDisplay ? await startVirtualDisplay() : undefined;

const main = join(import.meta.dirname, '../src/main/main.ts');
const application = spawn(process.execPath, [main, ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: display ? { ...process.env, DISPLAY: display.display } : process.env,
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => application.kill(signal));
}
const [exitCode] = await once(application, 'exit');
await display?.stop();
process.exitCode = exitCode ?? 1;
