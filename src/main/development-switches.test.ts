import { expect, test } from 'vitest';
import { REGISTER_URL } from '../shared/build-settings.ts';
import { developmentSwitches, routerPage } from './development-switches.ts';

const ALL = {
  TARN_VERDAL_DEV_URL: 'http://localhost:5173/',
  TARN_VERDAL_DEV_NONCE: 'nonce',
  TARN_VERDAL_ROUTER: 'http://localhost:8100',
  TARN_VERDAL_ROUTER_CERTIFICATE: 'PEM',
  TARN_VERDAL_CLOUD_CATALOG: '{}',
  TARN_VERDAL_MOCK: '1',
  TARN_VERDAL_NO_BROWSER: '1',
  TARN_VERDAL_BACKGROUND: '1',
  TARN_VERDAL_START_HASH: 'tour',
  TARN_VERDAL_FAST: '1',
  TARN_VERDAL_TRACE_EVENTS: '1',
  TARN_VERDAL_WSL_DISTRO: 'Mine',
  TARN_VERDAL_WSL_DIR: 'D:\\mine',
  TARN_VERDAL_SANDBOX_FEED: 'http://localhost:8200/',
  TARN_VERDAL_SANDBOX_MANIFEST_DIR: 'D:\\images',
};

test('an installed build cannot be changed from outside', () => {
  expect(developmentSwitches(ALL, true)).toEqual(developmentSwitches({}, true));
  expect(Object.values(developmentSwitches(ALL, false)).every(Boolean)).toBe(true);
});

test('a script nonce counts only beside a development server', () => {
  const { TARN_VERDAL_DEV_URL, ...others } = ALL;
  expect(developmentSwitches(others, false).devNonce).toBeUndefined();
});

test.each([
  ['https://127.0.0.1:8100/#billing', 'http://127.0.0.1:8100/#billing'],
  [REGISTER_URL, 'http://127.0.0.1:8100/#auth/register'],
  ['https://127.0.0.1:81001/', 'https://127.0.0.1:81001/'],
])('a browser opens the pages of the stand-in router without a warning: %s', (url, opened) => {
  const standIn = { routerUrl: 'https://127.0.0.1:8100', routerCertificate: 'PEM' };
  expect(routerPage(url, standIn)).toBe(opened);
  expect(routerPage(url, developmentSwitches({}, false))).toBe(url);
});
