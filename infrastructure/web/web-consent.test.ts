import { expect, test } from 'vitest';
import { type ConsentDeps, requestConsentUrl, WebConsentState } from './web-consent.ts';

test('a newer request declines the older, whose late address opens nothing', async () => {
  const told: string[] = [];
  const addresses = new Map<string, (url: string) => void>();
  const deps: ConsentDeps = {
    resolveUrl: id => new Promise(resolve => addresses.set(id, resolve)),
    open(url) {
      told.push(`open ${url}`);
      return null;
    },
    decline: id => told.push(`decline ${id}`),
  };
  const state = new WebConsentState();
  const first = state.open(deps, 'a', 'Delete?');
  const second = state.open(deps, 'b', 'Send?');
  addresses.get('a')?.('https://host.example/a');
  addresses.get('b')?.('https://host.example/b');
  await Promise.all([first, second]);
  expect(told).toEqual(['decline a', 'open https://host.example/b']);
  expect(state.get()).toMatchObject({ id: 'b', opened: false, unavailable: false });
  state.closeById('a');
  expect(state.get()).not.toBeNull();
  state.forget();
  expect(state.get()).toBeNull();
  expect(told).toHaveLength(2);
});

test.each([
  ['https://host.example/c', true],
  ['http://127.0.0.1:81/c', true],
  ['http://host.example/c', false],
  ['javascript:alert(1)', false],
])('the consent page %s opens: %s', async (url, opens) => {
  const answer = requestConsentUrl(
    async () => Response.json({ url }),
    { consent: '/v1/consents' },
    'https://host.example/',
    'id',
  );
  if (opens) expect(await answer).toBe(url);
  else await expect(answer).rejects.toThrow('consent-unavailable: bad url');
});
