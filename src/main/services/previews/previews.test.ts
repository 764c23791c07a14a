import { mkdirSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { isPreviewUrl } from '../../../shared/ui-tools.ts';
import { FileAccess } from '../files/file-access.ts';
import {
  PREVIEW_ROOTS_LIMIT,
  Previews,
  REMOTE_PREVIEW_FILE_MAX,
  WIDGETS_LIMIT,
} from './previews.ts';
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

test.each([
  ['its own name', null, 'site/%D1%8F%201.html'],
  ['a file that it links to', 'css/стиль 100%25.css', `site/css/${encodeURI('стиль 100%.css')}`],
  ['a way up that is escaped twice', '%252E%252E/secret.json', null],
  ['a kind of file that pages have no use for', 'keys.pem', null],
])('a page of a server asks for %s', async (_, link, onServer) => {
  const { previews } = grantedSite();
  const read: string[] = [];
  const page = previews.openRemote('tarn-remote://c1/site/%D1%8F%201.html', async uri => {
    read.push(uri);
    return { bytes: Buffer.from('far') };
  });
  const answer = await previews.handle({ url: new URL(link ?? page, page).href });
  expect([await answer.text(), read]).toEqual(
    onServer ? ['far', [`tarn-remote://c1/${onServer}`]] : ['forbidden', []],
  );
});

test("a server's folder is read by its newest reader, up to a size", async () => {
  const { previews, status } = grantedSite();
  const ofSize = (size: number) => async () => ({ bytes: new Uint8Array(size) });
  const page = previews.openRemote('tarn-remote://c1/a.html', ofSize(REMOTE_PREVIEW_FILE_MAX));
  expect(await status(page)).toBe(200);
  previews.openRemote('tarn-remote://c1/b.html', ofSize(REMOTE_PREVIEW_FILE_MAX + 1));
  expect(await status(page)).toBe(403);
});

test("a PDF is served from the application's own folder alone, and nothing below or beside that", async () => {
  const { granted, previews, write, status } = grantedSite();
  const url = previews.openTrusted(dirname(write('cache/a.pdf')), 'a.pdf');
  const answer = await previews.handle({ url });
  expect([answer.headers.get('Content-Type'), await answer.text()]).toEqual([
    'application/pdf',
    'cache/a.pdf',
  ]);
  write('cache/deep/b.pdf');
  symlinkSync(write('beside.pdf'), join(granted, 'cache/link.pdf'));
  const page = await previews.open(write('cache/index.html'));
  const refused = [new URL('deep/b.pdf', url), new URL('link.pdf', url), new URL('a.pdf', page)];
  expect(await Promise.all(refused.map(({ href }) => status(href)))).toEqual([403, 403, 403]);
  expect(() => previews.openTrusted(granted, '../a.pdf')).toThrow('requires a file name');
});

test('only folders of pages and documents count as its own', async () => {
  const { granted, previews, write } = grantedSite();
  const page = await previews.open(write('index.html'));
  const own = [
    page,
    previews.openTrusted(granted, 'a.pdf'),
    previews.openRemote('tarn-remote://c1/a.html', async () => null),
  ];
  const others = [
    previews.openWidget('<p>'),
    previews.openRecording(granted, 'call.wav'),
    page.replace('tarn-preview', 'http'),
    'no address',
  ];
  expect([...own, ...others].filter(url => previews.owns(url))).toEqual(own);
});

function recordedCall(sound = '0123456789') {
  const { granted, previews, status } = grantedSite();
  writeFileSync(join(granted, 'call.ogg'), sound);
  const url = previews.openRecording(granted, 'call.ogg');
  const play = (headers: Record<string, string> = {}) =>
    previews.handle({ url, headers: new Headers(headers) }, { recordings: true });
  return { play, asGuest: () => status(url), revoke: () => previews.revokeRecording(granted) };
}

test('a recording is played in the windows alone, until it is revoked', async () => {
  const { play, asGuest, revoke } = recordedCall();
  expect([await (await play()).text(), await asGuest()]).toEqual(['0123456789', 403]);
  revoke();
  expect((await play()).status).toBe(403);
});

test.each([
  ['0123', 'bytes=1-2', 206, 'bytes 1-2/4', '12'],
  ['0123', 'bytes=0-0', 206, 'bytes 0-0/4', '0'],
  ['0123', 'bytes=2-', 206, 'bytes 2-3/4', '23'],
  ['0123', 'bytes=-9', 206, 'bytes 0-3/4', '0123'],
  ['0123', 'bytes=4-', 416, 'bytes */4', ''],
  ['0123', 'bytes=2-1', 416, 'bytes */4', ''],
  ['0123', 'bytes=0-1,2-3', 200, null, '0123'],
  ['', 'bytes=-', 200, null, ''],
  ['', 'bytes=0-', 416, 'bytes */0', ''],
])('of the recording "%s", %s gives %i', async (sound, range, ...expected) => {
  const answer = await recordedCall(sound).play({ range });
  const given = [answer.status, answer.headers.get('Content-Range'), await answer.text()];
  expect(given).toEqual(expected);
});

test.each([
  ['http://[::1]:5173', true],
  ['null', true],
  ['http://localhost.example.com', false],
  ['http://127a0a0a1', false],
])('a page of %s may read a recording: %s', async (origin, may) => {
  const answer = await recordedCall('').play({ origin });
  expect(answer.headers.get('Access-Control-Allow-Origin')).toBe(may ? origin : null);
});

/** Widgets keep the system's typeface, and what the dark screens draw stronger than they. */
test('widgets are coloured as the screens are', () => {
  const sheet = readFileSync(new URL('../../../../ui/tokens.css', import.meta.url), 'utf8');
  const [light = {}, dark = {}] = sheet.split(':root[data-').map(block => {
    const declared = block.replace(/\s+/g, ' ').matchAll(/--([\w-]+): (.+?);/g);
    return Object.fromEntries(declared.map(([, name, value]) => [name, value]));
  });
  const { font: _, ...inLight } = WIDGET_TOKENS.light;
  const { surface, text, success, warning, error } = WIDGET_TOKENS.dark;
  expect({ light, dark }).toMatchObject({
    light: inLight,
    dark: { surface, text, success, warning, error },
  });
});
