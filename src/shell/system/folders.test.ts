import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { dataFolder, standardFolder } from './folders.ts';

const name = 'Tarn Verdal';

test.each([
  [{ os: 'linux', env: {} }, '/home/ann/.config/Tarn Verdal'],
  [{ os: 'linux', env: { XDG_CONFIG_HOME: '/settings' } }, '/settings/Tarn Verdal'],
  [{ os: 'linux', env: { XDG_CONFIG_HOME: 'relative' } }, '/home/ann/.config/Tarn Verdal'],
  [{ os: 'darwin', env: {} }, '/home/ann/Library/Application Support/Tarn Verdal'],
  [{ os: 'win32', env: { APPDATA: 'D:\\Roaming' } }, 'D:\\Roaming\\Tarn Verdal'],
] as const)('the data of %o lie in %s', (system, folder) => {
  expect(dataFolder({ ...system, home: '/home/ann', name })).toBe(folder);
});

test('standard folders are the ones that the user has chosen', async () => {
  const home = temporaryFolder();
  await mkdir(join(home, '.config'));
  await writeFile(
    join(home, '.config', 'user-dirs.dirs'),
    '# a comment\nXDG_DESKTOP_DIR="$HOME/"\nXDG_DOWNLOAD_DIR="$HOME/Загрузки"\nXDG_DOCUMENTS_DIR="/data/my \\"papers\\""\n',
  );
  const linux = { os: 'linux', env: {}, home } as const;
  expect(standardFolder(linux, 'downloads')).toBe(join(home, 'Загрузки'));
  expect(standardFolder(linux, 'documents')).toBe('/data/my "papers"');
  expect(standardFolder(linux, 'desktop')).toBe(`${home}/`);

  await rm(join(home, '.config'), { recursive: true });
  expect(standardFolder(linux, 'downloads')).toBe(join(home, 'Downloads'));
  expect(standardFolder({ ...linux, os: 'win32', home: 'C:\\Users\\Ann' }, 'documents')).toBe(
    'C:\\Users\\Ann\\Documents',
  );
  expect(() => standardFolder(linux, 'constructor')).toThrow('no standard folder');
});
