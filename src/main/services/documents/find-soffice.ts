import { posix, win32 } from 'node:path';
import { isFile } from '../../../shared/node/file-kinds.ts';
import { searchFolders } from '../../../shared/node/search-path.ts';

const LINUX_PLACES = [
  '/usr/bin/soffice',
  '/usr/lib/libreoffice/program/soffice',
  '/opt/libreoffice/program/soffice',
  '/snap/bin/libreoffice',
];

/** The path of LibreOffice's program; null when it isn't installed. */
export async function findSoffice(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): Promise<string | null> {
  const places = [
    ...(platform === 'darwin' ? ['/Applications/LibreOffice.app/Contents/MacOS/soffice'] : []),
    ...(platform === 'win32' ? windowsPlaces(env) : []),
    ...placesOnPath(platform === 'win32' ? ['soffice'] : ['soffice', 'libreoffice'], platform, env),
    ...(platform === 'linux' ? LINUX_PLACES : []),
  ];
  for (const place of places) if (await isFile(place)) return place;
  return null;
}

function windowsPlaces(env: NodeJS.ProcessEnv): readonly string[] {
  return [env.ProgramFiles, env['ProgramFiles(x86)'], 'C:\\Program Files']
    .filter(folder => folder !== undefined)
    .map(folder => win32.join(folder, 'LibreOffice', 'program', 'soffice.exe'));
}

/** Where programs of these names would lie. */
export function placesOnPath(
  names: readonly string[],
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): readonly string[] {
  const { join } = platform === 'win32' ? win32 : posix;
  const suffix = platform === 'win32' ? '.exe' : '';
  return searchFolders(env, platform).flatMap(folder =>
    names.map(name => join(folder, `${name}${suffix}`)),
  );
}
