import { expect, test } from 'vitest';
import { guardAppWindow, isAppDocument, isExternalUrl } from './window-security.ts';

const PACKAGED = { devUrl: null, file: '/opt/Tarn Verdal/index.html' };
const DEVELOPED = { devUrl: 'http://localhost:5173/', file: PACKAGED.file };

test.each([
  ['file:///opt/Tarn%20Verdal/index.html?fast=1#chat', PACKAGED, 'linux', true],
  ['file:///opt/tarn%20verdal/INDEX.html', PACKAGED, 'linux', false],
  ['file:///opt/tarn%20verdal/INDEX.html', PACKAGED, 'darwin', true],
  ['file:///tmp/index.html', PACKAGED, 'linux', false],
  ['file://server/opt/Tarn%20Verdal/index.html', PACKAGED, 'linux', false],
  ['file:///opt/%ff/index.html', PACKAGED, 'linux', false],
  ['https://opt/Tarn%20Verdal/index.html', PACKAGED, 'linux', false],
  ['no address', PACKAGED, 'linux', false],
  ['http://localhost:5173/?mock=1#a', DEVELOPED, 'linux', true],
  ['http://localhost:5173/index.html', DEVELOPED, 'linux', true],
  ['http://localhost:5173/other.html', DEVELOPED, 'linux', false],
  ['http://localhost:5174/', DEVELOPED, 'linux', false],
  ['file:///opt/Tarn%20Verdal/index.html', DEVELOPED, 'linux', false],
] as const)(
  'only the application’s page counts as such: %s with %o on %s',
  (url, entry, os, is) => {
    expect(isAppDocument(url, entry, os)).toBe(is);
  },
);

test.each([
  ['HTTPS://example.com/a?b#c', true],
  [`https://${'a'.repeat(2040)}`, true],
  [`https://${'a'.repeat(2041)}`, false],
  ['https://', false],
  ['https://example.com/a b', false],
  ['https://example.com/\n', false],
  ['file:///etc/passwd', false],
  ['mailto:a@example.com', false],
  [['https://example.com'], false],
])('only plain web addresses may leave the application: %s', (url, may) => {
  expect(isExternalUrl(url)).toBe(may);
});

test('a window stays on its page and hands web links to the system’s browser', () => {
  const opened: string[] = [];
  const { mayNavigate, onNewWindow } = guardAppWindow(PACKAGED, 'linux', url => opened.push(url));
  expect(mayNavigate('file:///opt/Tarn%20Verdal/index.html#next', true)).toBe(true);
  expect(mayNavigate('https://example.com/link', true)).toBe(false);
  expect(mayNavigate('file:///etc/passwd', true)).toBe(false);
  onNewWindow('https://example.com/window');
  onNewWindow('file:///etc/passwd');
  expect(opened).toEqual(['https://example.com/link', 'https://example.com/window']);

  expect(mayNavigate('https://example.com/in-a-frame', false)).toBe(true);
  for (const scheme of ['file', 'Chrome', 'devtools', 'view-source']) {
    expect(mayNavigate(`${scheme}://anything`, false)).toBe(false);
  }
});
