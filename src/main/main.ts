/** The application's process, from its first line to the first window. */
import { resolve } from 'node:path';
import { Application } from './application.ts';
import { shell } from './desktop/desktop-shell.ts';
import { developmentSwitches } from './development-switches.ts';
import { log, setLogConsole } from './services/log/log.ts';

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
process.on('uncaughtException', error => {
  log(`uncaught: ${error?.stack ?? error}`);
  void application.report(error);
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => application.quit(signal));
}
await application.start();
