import { posix, win32 } from 'node:path';
import { isProgramSync, searchFolders } from '../../shared/node/search-path.ts';
import type { OsFamily } from '../shell.ts';
import browserPrograms from './browser-programs.json' with { type: 'json' };

export interface BrowserSearch {
  readonly os: OsFamily;
  readonly env: NodeJS.ProcessEnv;
  /** The user's choice: a path, or a name on the PATH. */
  readonly setting?: string | undefined;
}

/** The browser that draws the windows: the user's choice, or the first one installed. */
export function findBrowserProgram(search: BrowserSearch): string {
  const program = browserCandidates(search).find(isProgramSync);
  if (program !== undefined) return program;
  throw new Error(
    search.setting
      ? `the chosen browser "${search.setting}" is not there`
      : 'no Chromium, Google Chrome or Microsoft Edge is installed',
  );
}

export function browserCandidates({ os, env, setting }: BrowserSearch): readonly string[] {
  const path = os === 'win32' ? win32 : posix;
  const folders = searchFolders(env, os);
  return (setting ? [setting] : browserPrograms[os]).flatMap(place =>
    path.isAbsolute(place) ? [place] : folders.map(folder => path.join(folder, place)),
  );
}
