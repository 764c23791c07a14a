import { expect, test } from 'vitest';
import { loadWebConfig } from './web-config.ts';

const PAGE = 'https://host.example/app/index.html';
const DEFAULTS = { socket: '/t', signIn: '/auth/login', logout: '/auth/logout', consent: null };
const SCOPE = 'a'.repeat(43);

test.each([
  ['only a socket', { socket: '/t' }, DEFAULTS],
  [
    'another host',
    { socket: '/t', signIn: 'https://evil.example/', logout: '//evil.example/x' },
    DEFAULTS,
  ],
  ['a scope', { socket: '/t', bootScope: SCOPE }, { ...DEFAULTS, bootScope: SCOPE }],
  ['a scope that is too long', { socket: '/t', bootScope: `${SCOPE}a` }, DEFAULTS],
  ['no socket', { signIn: '/in' }, null],
  ['a socket elsewhere', { socket: '//evil.example/t' }, null],
  ['no object', 'hello', null],
])('a host that tells %s', async (_, told, expected) => {
  const asked: string[] = [];
  const config = await loadWebConfig(async url => {
    asked.push(String(url));
    return Response.json(told);
  }, PAGE);
  expect(config).toEqual(expected);
  expect(asked).toEqual(['https://host.example/app/web-config.json']);
});

test('a page that nobody serves has no host', async () => {
  expect(await loadWebConfig(async () => new Response('', { status: 404 }), PAGE)).toBeNull();
});
