import { mkdirSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { isPreviewUrl } from '../../../shared/ui-tools.ts';
import { FileAccess } from '../files/file-access.ts';
import { PREVIEW_ROOTS_LIMIT, Previews, WIDGETS_LIMIT } from './previews.ts';
import { WIDGET_TOKENS } from './widget-theme.ts';

function grantedSite() {
  const granted = realpathSync(temporaryFolder());
  const grants = [granted];
  const previews = new Previews(
    new FileAccess({ grants: () => grants, workRoot: temporaryFolder() }),
  );
  const write = (name: string) => {
    const file = join(granted, name);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, name);
    return file;
  };
  const status = async (url: string) => {
    const answer = await previews.handle({ url });
    await answer.body?.cancel();
    return answer.status;
  };
  return { granted, grants, previews, write, status };
}

test('a page is served with the files of its folder, under one host that no other folder has', async () => {
  const { previews, write } = grantedSite();
  const page = await previews.open(write('site/мой сайт.HTM'));
  expect(isPreviewUrl(page)).toBe(true);
  expect(await (await previews.handle({ url: page })).text()).toBe('site/мой сайт.HTM');

  write('site/css/site.css');
  const style = await previews.handle({ url: new URL('css/site.css', page).href });
  expect([style.headers.get('Content-Type'), await style.text()]).toEqual([
    'text/css',
    'site/css/site.css',
  ]);
  expect(style.headers.get('Content-Security-Policy')).toContain("connect-src 'self';");

  const hostOf = async (name: string) => new URL(await previews.open(write(name))).host;
  expect(await hostOf('site/about.html')).toBe(new URL(page).host);
  expect(await hostOf('other/index.html')).not.toBe(new URL(page).host);
  await expect(previews.open(write('site/notes.txt'))).rejects.toThrow('requires an HTML file');
});

test.each([
  ['nothing', ''],
  ['a way up', '..%2Fbeside.txt'],
  ['a way up as Windows writes it', '..%5Cbeside.txt'],
  ['a link that leads out', 'link.txt'],
  ['a kind of file that pages have no use for', 'keys.pem'],
  ['a missing file', 'missing.txt'],
  ['a broken escape', '%E0%A4%A'],
])('a page that asks for %s is refused', async (_, asked) => {
  const { granted, previews, write, status } = grantedSite();
  const page = await previews.open(write('site/index.html'));
  write('site/keys.pem');
  symlinkSync(write('beside.txt'), join(granted, 'site/link.txt'));
  expect(await status(page.replace('index.html', asked))).toBe(403);
});

test('a preview ends with the grant of its folder', async () => {
  const { grants, previews, write, status } = grantedSite();
  const page = await previews.open(write('index.html'));
  grants.pop();
  expect(await status(page)).toBe(403);
});

test('the folder that has rested longest makes room for a new one', async () => {
  const { previews, write, status } = grantedSite();
  const open = (folder: number) => previews.open(write(`${folder}/index.html`));
  const [served, rested] = [await open(0), await open(1)];
  await status(served);
  for (let folder = 2; folder <= PREVIEW_ROOTS_LIMIT; folder += 1) await open(folder);
  expect([await status(served), await status(rested)]).toEqual([200, 403]);
});

test('a widget has one address in every run, serves nothing else, and comes back when opened again', async () => {
  const { previews, status } = grantedSite();
  const url = previews.openWidget('<p>Привет</p>');
  expect(grantedSite().previews.openWidget('<p>Привет</p>')).toBe(url);
  expect(await (await previews.handle({ url })).text()).toMatch(/^<!doctype html>.*Привет<\/p>$/s);
  expect(await status(url.replace('widget.html', 'other.html'))).toBe(403);

  for (let count = 0; count < WIDGETS_LIMIT; count += 1) previews.openWidget(`<p>${count}</p>`);
  expect(await status(url)).toBe(403);
  expect(await status(previews.openWidget('<p>Привет</p>'))).toBe(200);
});

test('widgets are coloured as the screens are', () => {
  const sheet = readFileSync(new URL('../../../../ui/tokens.css', import.meta.url), 'utf8');
  const [light = {}, dark = {}] = sheet.split(':root[data-').map(block => {
    const declared = block.replace(/\s+/g, ' ').matchAll(/--([\w-]+): (.+?);/g);
    return Object.fromEntries(declared.map(([, name, value]) => [name, value]));
  });
  expect({ light, dark: { ...light, ...dark } }).toMatchObject(WIDGET_TOKENS);
});
