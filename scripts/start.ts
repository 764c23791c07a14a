/**
 * `npm start`: builds the pages when they changed, then runs the application until it ends. What
 * follows `--` on the command line goes to the application.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { buildPagesApart } from './build.ts';
import { placeKeyring } from './development-keyring.ts';
import { placeStandInRouter } from './stand-in-router.ts';

/** The application ends with it to be started again, on the same display and under our control. */
const RESTART_CODE = 75;

await buildPagesApart();

const [display, keyring] = await Promise.all([placeDisplay(), placeKeyring(process.argv.slice(2))]);
if (display) {
  console.log(`There is no display here: the window opens on a virtual one, ${display.display}.`);
}

const standIn = await placeStandInRouter(process.argv.slice(2));
const root = join(import.meta.dirname, '..');
const main = join(root, 'src/main/start.js');
const env = {
  ...process.env,
  ...(display && { DISPLAY: display.display }),
  ...(keyring && { DBUS_SESSION_BUS_ADDRESS: keyring.bus }),
  ...standIn?.environment,
  // Only the stand-in may know it: what the application starts inherits the rest.
  TARN_VERDAL_MODEL_KEY: undefined,
  // The first file of a process comes from its cache only when that is on from the beginning.
  NODE_COMPILE_CACHE: join(root, 'dist/code-cache'),
  // Look-ups of names take a thread each: an environment that asks for dead ones must not stop all.
  UV_THREADPOOL_SIZE: '128',
  TARN_RESTART_CODE: String(RESTART_CODE),
};
let application: ChildProcess;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => application.kill(signal));
}
let exitCode: number | null;
// Not awaited: the application starts meanwhile.
standIn?.serve();
do {
  application = spawn(process.execPath, [main, ...process.argv.slice(2)], {
    stdio: 'inherit',
    env,
  });
  [exitCode] = await once(application, 'exit');
} while (exitCode === RESTART_CODE);
await standIn?.close();
await keyring?.stop();
await display?.stop();
process.exitCode = exitCode ?? 1;

/** Undefined where none is needed; its code is then not even loaded. */
async function placeDisplay() {
  const { DISPLAY, TARN_VERDAL_BACKGROUND } = process.env;
  if (process.platform !== 'linux' || DISPLAY || TARN_VERDAL_BACKGROUND) return undefined;
  const { startVirtualDisplay } = await import('../src/shell/system/virtual-display.ts');
  return startVirtualDisplay();
}
