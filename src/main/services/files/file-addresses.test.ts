import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { FileAccess } from './file-access.ts';
import { makeFileProtocolHandler } from './file-addresses.ts';

test('a page gets the pictures of granted folders, and nothing else', async () => {
  const folder = temporaryFolder();
  const workRoot = join(folder, 'work');
  mkdirSync(workRoot);
  for (const name of ['work/Снимок 1.PNG', 'work/a.txt', 'work/page.html', 'outside.png']) {
    writeFileSync(join(folder, name), name);
  }
  const access = new FileAccess({ grants: () => [], workRoot });
  const address = (name: string, host = 'local') =>
    `tarn-file://${host}/${Buffer.from(join(folder, name)).toString('base64url')}`;
  const ask = (url: string) => makeFileProtocolHandler(access)(new Request(url));

  const picture = await ask(`${address('work/Снимок 1.PNG')}?v=2#top`);
  expect(Object.fromEntries(picture.headers)).toEqual({
    'content-type': 'image/png',
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  });
  expect(await picture.text()).toBe('work/Снимок 1.PNG');

  const refused = [
    address('work/a.txt'),
    address('work/page.html'),
    address('outside.png'),
    address('work/missing.png'),
    address('work/Снимок 1.PNG', 'remote'),
    'tarn-file://local/',
  ];
  for (const url of refused) {
    const answer = await ask(url);
    expect([answer.status, await answer.text()], url).toEqual([403, 'forbidden']);
  }

  const withPreviews = makeFileProtocolHandler(access, {
    openPreview: async file => `tarn-preview://1${file}`,
  });
  const preview = await withPreviews(new Request(address('work/page.html')));
  expect([preview.status, preview.headers.get('location')]).toEqual([
    302,
    `tarn-preview://1${join(workRoot, 'page.html')}`,
  ]);
});
