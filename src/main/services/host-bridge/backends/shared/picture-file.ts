import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { privateTempDir } from '../../../../../shared/node/private-temp-folder.ts';

/** Names a file for a picture of the screen, which is gone when `use` has ended. */
export async function withPictureFile<Result>(
  purpose: string,
  use: (file: string) => Promise<Result>,
): Promise<Result> {
  const folder = await privateTempDir(['tarn-verdal']);
  const file = join(folder, `${purpose}-${randomBytes(6).toString('hex')}.png`);
  try {
    return await use(file);
  } finally {
    await rm(file, { force: true }).catch(() => {});
  }
}
