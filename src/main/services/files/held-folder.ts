/** A path that leads to the same folder even when another one is put in its place. */
import { constants } from 'node:fs';
import { open } from 'node:fs/promises';

export interface HeldFolder extends AsyncDisposable {
  readonly path: string;
}

/** Only Linux has such paths; elsewhere it stays the usual one. */
export async function holdFolder(path: string): Promise<HeldFolder> {
  if (process.platform !== 'linux') return { path, async [Symbol.asyncDispose]() {} };
  const folder = await open(path, constants.O_RDONLY | constants.O_DIRECTORY);
  return {
    path: `/proc/self/fd/${folder.fd}`,
    [Symbol.asyncDispose]: () => folder.close(),
  };
}
