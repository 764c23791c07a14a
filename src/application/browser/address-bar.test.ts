import { expect, test } from 'vitest';
import { normalizeAddress, webSearchUrl } from './address-bar.ts';

const SECRET = 'a'.repeat(48);

test.each([
  [' localhost:5173/a?b=c d', 'http://localhost:5173/a?b=c d'],
  ['192.168.0.7', 'http://192.168.0.7'],
  ['nas:8080', 'http://nas:8080'],
  ['example.org:8443/x', 'https://example.org:8443/x'],
  ['example.org/a?b', 'https://example.org/a?b'],
  ['HTTPS://Example.org', 'HTTPS://Example.org'],
  [`tarn-preview://${SECRET}/index.html`, `tarn-preview://${SECRET}/index.html`],
  [`tarn-preview://${SECRET.toUpperCase()}/index.html`, null],
  ['tarn-file://local/L2E', 'tarn-file://local/L2E'],
  ['tarn-file://remote/L2E', null],
  ['javascript:alert(1)', null],
  ['mailto:a@example.org', null],
  ['  ', null],
  ['localhost news', webSearchUrl('localhost news')],
  ['example.org:99999', webSearchUrl('example.org:99999')],
  ['weather & rain', webSearchUrl('weather & rain')],
])('%s leads to %s', (typed, address) => {
  expect(normalizeAddress(typed)).toBe(address);
});
