import { once } from 'node:events';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PageAddresses } from './addresses.ts';
import { LoopbackPort } from './loopback-port.ts';
import { OwnSchemes } from './own-schemes.ts';
import { PageServer } from './page-server.ts';

const HOST = 'server-test.localhost';
const loopback = new LoopbackPort();
const addresses = new PageAddresses('Server Test');
const schemes = new OwnSchemes(addresses);
const refused: string[] = [];
const server = new PageServer({
  addresses,
  schemes,
  headersOf: () => [],
  onRefusedHost: host => refused.push(host),
});
let folder: string;
let port: number;
let cookie: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'page-server-'));
  await mkdir(join(folder, 'page'));
  await writeFile(join(folder, 'secret.txt'), 'secret');
  await writeFile(join(folder, 'page/index.html'), 'page');
  await symlink(join(folder, 'secret.txt'), join(folder, 'page/link.txt'));
  port = await loopback.open();
  loopback.answerWith(connection => server.answer(connection));

  const page = addresses.toBrowser(pathToFileURL(join(folder, 'page/index.html')).href);
  const { name, value } = server.secretCookie(page);
  cookie = `${name}=${value}`;
});

afterAll(async () => {
  server.close();
  loopback.close();
  await rm(folder, { recursive: true });
});

/** As any program on this computer can ask: the path goes out as it stands. */
async function ask(path: string, headers: Record<string, string>) {
  const { promise, resolve, reject } = Promise.withResolvers<[number | undefined, string]>();
  request({ port, path, headers: { host: HOST, ...headers } }, async response => {
    resolve([response.statusCode, await text(response)]);
  })
    .on('error', reject)
    .end();
  return promise;
}

test('our browser gets the page, other programs do not', async () => {
  expect(await ask('/index.html', { cookie })).toEqual([200, 'page']);
  expect(await ask('/index.html', {})).toEqual([403, '']);
  expect(await ask('/index.html', { cookie: `${cookie.slice(0, -1)}~` })).toEqual([403, '']);
  expect(await ask('/index.html', { cookie, host: 'elsewhere.example' })).toEqual([403, '']);
});

test('as the proxy of our browser it gives the same pages, and leads nowhere else', async () => {
  expect(await ask(`http://${HOST}/index.html`, { cookie })).toEqual([200, 'page']);
  for (const path of ['/one', '/two']) {
    expect(await ask(`http://outside.example:81${path}`, { cookie })).toEqual([403, '']);
  }
  const tunnel = request({ port, method: 'CONNECT', path: `not-${HOST}:443` }).end();
  const [{ statusCode }] = await once(tunnel, 'connect');
  expect(statusCode).toBe(403);
  expect(refused).toEqual(['outside.example', `not-${HOST}`]);
});

test('what a framed page can read in its address opens its own host, and no other', async () => {
  for (const name of ['shown', 'private'])
    schemes.handle(name, async ({ url }) => new Response(url));
  const { host, pathname } = new URL(addresses.toFrame('shown://one/a%20b.html'));
  expect(await ask(pathname, { host })).toEqual([200, 'shown://one/a%20b.html']);
  expect(await ask('/css/site.css', { host })).toEqual([200, 'shown://one/css/site.css']);
  for (const other of [host.replace('.one.', '.two.'), host.replace('.shown.', '.private.')]) {
    expect(await ask(pathname, { host: other })).toEqual([403, '']);
  }
});

test('our own page reads what pages in files may read, and a frame does not', async () => {
  schemes.handle('sound', async ({ headers }) => {
    const asked = headers.get('origin') ?? '';
    return new Response(asked, {
      headers: { 'Access-Control-Allow-Origin': asked === 'file://' ? asked : 'null' },
    });
  });
  const { host, origin } = new URL(addresses.toFrame('sound://one/call.ogg'));
  const allowed = async (from: string) => {
    const headers = { host, origin: from };
    const { promise, resolve } = Promise.withResolvers<unknown>();
    request({ port, path: '/call.ogg', headers }, answer => {
      answer.resume();
      resolve(answer.headers['access-control-allow-origin']);
    }).end();
    return promise;
  };
  expect(await allowed(`http://${HOST}`)).toBe(`http://${HOST}`);
  expect(await allowed(origin)).toBe('null');
});

test.each([
  '/../secret.txt',
  '/%2e%2e/secret.txt',
  '/..%2fsecret.txt',
  '/link.txt',
  '/%00',
  '/%',
  '//etc/passwd',
  '/',
])('nothing outside the page can be read: %s', async path => {
  expect(await ask(path, { cookie })).toEqual([404, '']);
});
