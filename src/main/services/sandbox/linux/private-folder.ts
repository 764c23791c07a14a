/** Where the sockets lie through which a sandbox and this computer meet. Nobody else may get there. */
import { chmod, lstat, mkdir, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { isAbsolute, join } from 'node:path/posix';
import { codeOf } from '../../../../shared/node/file-errors.ts';

const OWNER_ONLY = 0o700;

export interface BridgeFolder {
  readonly dir: string;
  /** Lies among the temporary files, and ends with the sandbox. */
  readonly temporary: boolean;
}

/** In the user's runtime folder, where that is private. */
export async function privateBridgeDirectory(
  name: string,
  env: NodeJS.ProcessEnv = process.env,
  tmp = tmpdir(),
  uid = process.getuid?.(),
): Promise<BridgeFolder> {
  const runtimeDir = env.XDG_RUNTIME_DIR;
  if (runtimeDir && isAbsolute(runtimeDir)) {
    try {
      await assertPrivateDirectory(runtimeDir, uid);
      let dir = runtimeDir;
      for (const part of ['tarn-verdal', name]) {
        dir = join(dir, part);
        await mkdir(dir, { mode: OWNER_ONLY }).catch(error => {
          if (codeOf(error) !== 'EEXIST') throw error;
        });
        await assertPrivateDirectory(dir, uid);
      }
      return { dir, temporary: false };
    } catch {
      // A folder that others could enter is as good as none.
    }
  }
  const dir = await mkdtemp(join(tmp, 'tarn-verdal-'));
  await chmod(dir, OWNER_ONLY).catch(() => {});
  return { dir, temporary: true };
}

async function assertPrivateDirectory(dir: string, uid: number | undefined): Promise<void> {
  const status = await lstat(dir);
  if (!status.isDirectory()) throw new Error(`${dir} is not a directory`);
  if (uid === undefined) return;
  if (status.uid !== uid) throw new Error(`${dir} belongs to another user`);
  const mode = status.mode & 0o777;
  if ((mode & 0o077) !== 0) {
    throw new Error(`${dir} is open to other users (mode ${mode.toString(8)})`);
  }
}
