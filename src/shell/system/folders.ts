/** Where a user's files and an application's data belong on each operating system. */
import { readFileSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import type { OsFamily } from '../shell.ts';

export interface UserPlaces {
  readonly os: OsFamily;
  readonly env: NodeJS.ProcessEnv;
  readonly home: string;
}

type UserFolder = 'downloads' | 'documents' | 'desktop';

const USER_FOLDERS: Readonly<Record<UserFolder, { name: string; linuxKey: string }>> = {
  downloads: { name: 'Downloads', linuxKey: 'XDG_DOWNLOAD_DIR' },
  documents: { name: 'Documents', linuxKey: 'XDG_DOCUMENTS_DIR' },
  desktop: { name: 'Desktop', linuxKey: 'XDG_DESKTOP_DIR' },
};

export function dataFolder({ name, ...places }: UserPlaces & { readonly name: string }): string {
  const { os, env, home } = places;
  switch (os) {
    case 'linux':
      return posix.join(linuxSettings(places), name);
    case 'darwin':
      return posix.join(home, 'Library', 'Application Support', name);
    case 'win32':
      return win32.join(env.APPDATA || win32.join(home, 'AppData', 'Roaming'), name);
  }
}

export function standardFolder(places: UserPlaces, name: string): string {
  if (name === 'home') return places.home;
  if (name === 'temp') return temporaryFolder(places);
  if (!isUserFolder(name)) throw new Error(`there is no standard folder "${name}"`);
  const folder = USER_FOLDERS[name];
  if (places.os === 'win32') return win32.join(places.home, folder.name);
  const chosen = places.os === 'linux' ? chosenFolder(places, folder.linuxKey) : undefined;
  return chosen ?? posix.join(places.home, folder.name);
}

function isUserFolder(name: string): name is UserFolder {
  return Object.hasOwn(USER_FOLDERS, name);
}

function temporaryFolder({ os, env, home }: UserPlaces): string {
  if (os !== 'win32') return env.TMPDIR || '/tmp';
  return env.TEMP || env.TMP || win32.join(home, 'AppData', 'Local', 'Temp');
}

function linuxSettings({ env, home }: UserPlaces): string {
  const folder = env.XDG_CONFIG_HOME ?? '';
  return posix.isAbsolute(folder) ? folder : posix.join(home, '.config');
}

/** Desktops keep the user's own and translated folders in a file of shell assignments. */
function chosenFolder(places: UserPlaces, key: string): string | undefined {
  const line = textOf(posix.join(linuxSettings(places), 'user-dirs.dirs'))
    .split('\n')
    .find(line => line.startsWith(`${key}=`));
  const value = line?.match(/="(.*)"\s*$/)?.[1]?.replace(/\\(.)/g, '$1');
  if (value === undefined) return undefined;
  if (value === '$HOME' || value.startsWith('$HOME/')) {
    return posix.join(places.home, value.slice('$HOME'.length));
  }
  return posix.isAbsolute(value) ? value : undefined;
}

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
