import { expect, test } from 'vitest';
import { renewOnce } from './renew-once.ts';

const body = new URLSearchParams({ grant_type: 'refresh_token', refresh_token: 'first' });

/** A service whose every answer has another access token. */
function renewalsAt(answer: object) {
  let count = 0;
  const fetch = renewOnce(async () => Response.json({ access_token: ++count, ...answer }));
  return async () => {
    const renewed = await fetch('https://service.test/token', { method: 'POST', body });
    return (await renewed.json()).access_token;
  };
}

test.each([
  ['a token that serves once is not sent again', { refresh_token: 'second' }, 1],
  ['a token that stays valid renews each time', {}, 2],
])('%s', async (_, answer, later) => {
  const renew = renewalsAt(answer);
  expect(await Promise.all([renew(), renew()])).toEqual([1, 1]);
  expect(await renew()).toBe(later);
});
