/** Where what the user sees or saves may lie for a moment: nobody else may get there. */
import { chmod, lstat, mkdir, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { codeOf } from './file-errors.ts';

const OWNER_ONLY = 0o700;

/** What was made in place of a folder that wasn't private, by that folder's path. */
const fallbacks = new Map<string, string>();

export async function privateTempDir(
  names: readonly string[],
  tmp = tmpdir(),
  uid = process.getuid?.(),
): Promise<string> {
  const wanted = join(tmp, ...names);
  try {
    let folder = tmp;
    for (const name of names) {
      folder = join(folder, name);
      await mkdir(folder, { mode: OWNER_ONLY }).catch(error => {
        if (codeOf(error) !== 'EEXIST') throw error;
      });
      await claimPrivateDir(folder, uid);
    }
    return folder;
  } catch {
    return fallbackFor(wanted, tmp, uid);
  }
}

async function fallbackFor(wanted: string, tmp: string, uid: number | undefined): Promise<string> {
  const made = fallbacks.get(wanted);
  if (made !== undefined) {
    try {
      await claimPrivateDir(made, uid);
      return made;
    } catch {
      // Somebody tidied the temporary files, or worse.
    }
  }
  const fresh = await mkdtemp(join(tmp, 'tarn-verdal-'));
  fallbacks.set(wanted, fresh);
  return fresh;
}

/** Fails unless the folder is the user's own and closed to all others. */
async function claimPrivateDir(folder: string, uid: number | undefined): Promise<void> {
  const status = await lstat(folder);
  if (!status.isDirectory()) throw new Error(`${folder} is not a directory`);
  if (uid === undefined) return;
  if (status.uid !== uid) throw new Error(`${folder} belongs to another user`);
  if (isClosedToOthers(status.mode)) return;
  await chmod(folder, OWNER_ONLY);
  if (!isClosedToOthers((await lstat(folder)).mode)) {
    throw new Error(`${folder} is open to other users`);
  }
}

function isClosedToOthers(mode: number): boolean {
  return (mode & 0o077) === 0;
}
