/** A browser that outlived its application would take the next one's windows with it. */
import { execFile } from 'node:child_process';
import { readFile, readlink, rm, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { endProcessTree } from '../system/process-tree.ts';

/** The browser marks the folder that it works on with these; the first names its process. */
const LOCK = 'SingletonLock';
const SOCKET = 'SingletonSocket';
const COOKIE = 'SingletonCookie';

/** To be called only by whoever holds the application's data, so that no browser here is in use. */
export async function endLeftOverBrowser(folder: string): Promise<void> {
  const owner = await readlink(join(folder, LOCK)).catch(() => undefined);
  if (owner === undefined) return;
  const pid = Number(owner.slice(owner.lastIndexOf('-') + 1));
  if (await worksOn(pid, folder)) await endProcessTree(pid);
  await removeSocketFolder(folder);
  await Promise.all([LOCK, SOCKET, COOKIE].map(name => rm(join(folder, name), { force: true })));
}

/** The socket itself lies among the temporary files, in a folder with nothing else but the cookie. */
async function removeSocketFolder(folder: string): Promise<void> {
  try {
    const place = dirname(await readlink(join(folder, SOCKET)));
    await Promise.all([SOCKET, COOKIE].map(name => rm(join(place, name), { force: true })));
    await rmdir(place);
  } catch {
    // Gone already, or it holds what isn't the browser's.
  }
}

/** Its number may belong to another program by now. */
async function worksOn(pid: number, folder: string): Promise<boolean> {
  const command = await commandOf(pid).catch(() => '');
  return command.includes(`--user-data-dir=${folder}`);
}

async function commandOf(pid: number): Promise<string> {
  if (process.platform === 'linux') return readFile(`/proc/${pid}/cmdline`, 'utf8');
  const command = ['-ww', '-o', 'command=', '-p', String(pid)];
  return (await promisify(execFile)('ps', command)).stdout;
}
