/** The application's process, from its first line to the first window. */
import { enableCompileCache } from 'node:module';
import { join, resolve } from 'node:path';

// Only modules loaded after this come from the cache: that is why they are imported below.
enableCompileCache(join(import.meta.dirname, '../../dist/code-cache'));
const { shell } = await import('./desktop-shell.ts');
const { Application } = await import('./application.ts');
const { developmentSwitches } = await import('./development-switches.ts');
const { log, setLogConsole } = await import('./services/log.ts');

const DATA_FOLDER_ARGUMENT = '--user-data-dir=';

// Windows would otherwise look for programs in the current folder first, here and in children.
process.env.NoDefaultCurrentDirectoryInExePath ??= '1';
setLogConsole(!shell.packaged);

const dataFolder = process.argv
  .find(argument => argument.startsWith(DATA_FOLDER_ARGUMENT))
  ?.slice(DATA_FOLDER_ARGUMENT.length);
if (dataFolder) shell.moveData(resolve(dataFolder));

const application = new Application(shell, developmentSwitches(process.env, shell.packaged));
// The terminal may go; the log file stays.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
// One stray failure must not take every running task with it.
process.on('uncaughtException', error => log(`uncaught: ${error?.stack ?? error}`));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => application.quit(signal));
}
await application.start();
