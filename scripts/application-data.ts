import { homedir } from 'node:os';
import { resolve } from 'node:path';
import { APPLICATION_NAME } from '../src/shared/build-settings.ts';
import { dataFolder } from '../src/shell/system/folders.ts';

const DATA_FOLDER_ARGUMENT = '--user-data-dir=';

/** Where the application will keep its data when it gets these words on its command line. */
export function dataFolderOf(applicationArguments: readonly string[]): string {
  const chosen = applicationArguments
    .find(argument => argument.startsWith(DATA_FOLDER_ARGUMENT))
    ?.slice(DATA_FOLDER_ARGUMENT.length);
  if (chosen) return resolve(chosen);
  const { platform, env } = process;
  const os = platform === 'win32' || platform === 'darwin' ? platform : 'linux';
  return dataFolder({ os, env, home: homedir(), name: APPLICATION_NAME });
}
