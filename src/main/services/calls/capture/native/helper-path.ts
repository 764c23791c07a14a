import { statSync } from 'node:fs';
import { join } from 'node:path';
import type { OsFamily } from '../../../../../shell/shell.ts';

export interface HelperPlaces {
  readonly platform: OsFamily;
  readonly arch?: string;
  readonly resourcesPath?: string | undefined;
  readonly appPath?: string | undefined;
  readonly packaged: boolean;
}

/** The program that captures sound on macOS and Windows, which comes with the application. */
export function tarnAudioPath({
  platform,
  arch = process.arch,
  resourcesPath,
  appPath,
  packaged,
}: HelperPlaces): string | null {
  if (platform === 'linux') return null;
  const name = platform === 'win32' ? 'tarn-audio.exe' : 'tarn-audio';
  const installed = resourcesPath && join(resourcesPath, 'bin', name);
  const built = appPath && join(appPath, 'native/tarn-audio/build', `${platform}-${arch}`, name);
  const places = packaged ? [installed] : [built, installed];
  return places.find(place => place && isFile(place)) ?? null;
}

function isFile(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
}
