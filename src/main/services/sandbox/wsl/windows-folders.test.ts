import { expect, test } from 'vitest';
import type { Mount } from '../sandbox-driver.ts';
import { WindowsFolders } from './windows-folders.ts';

const DATA = 'C:\\Users\\me\\AppData\\Roaming\\Tarn';
const grant = (hostPath: string): Mount => ({ hostPath, guestPath: '', mode: 'rw' });

/** A computer whose links can be changed. */
function computerWith(links: Record<string, string>) {
  const resolve = async (path: string) => links[path] ?? Promise.reject(new Error('ENOENT'));
  return new WindowsFolders({ dataDir: DATA, env: { USERPROFILE: 'C:\\Users\\me' }, resolve });
}

test('a folder is granted under its real path, and refused for either of them', async () => {
  const folders = computerWith({ 'D:\\link': 'D:\\site', 'D:\\trap': DATA });
  expect(await folders.check(grant('D:/link/'))).toMatchObject({ hostPath: 'D:\\site' });
  await expect(folders.check(grant('D:\\trap'))).rejects.toThrow('WSL virtual machine');
  await expect(folders.check(grant('D:\\site\\..'))).rejects.toThrow('drive root');
});

test('a folder on a drive of the network is granted as it was named', async () => {
  const folders = computerWith({ 'Z:\\team': '\\\\server\\share\\team' });
  const checked = await folders.check(grant('Z:\\team'));
  expect(checked.hostPath).toBe('Z:\\team');
  await folders.assertUnchanged(checked);
});

test('a folder that became another one before its mount is refused', async () => {
  const links: Record<string, string> = { 'D:\\site': 'D:\\site' };
  const folders = computerWith(links);
  const checked = await folders.check(grant('D:\\site'));
  await folders.assertUnchanged(checked);
  links['D:\\site'] = 'C:\\Users\\me';
  await expect(folders.assertUnchanged(checked)).rejects.toThrow('was replaced by a link to');
  delete links['D:\\site'];
  await expect(folders.assertUnchanged(checked)).rejects.toThrow('can no longer be resolved');
  await folders.assertUnchanged(await folders.check(grant('D:\\never')));
});
