import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';

/**
 * Requests that find their token expired at the same time all want to renew it. Many services take a
 * renewal only once, and end the whole sign-in when it comes again: the others get the same answer.
 */
export function renewOnce(fetch: FetchLike): FetchLike {
  let latest: { readonly token: string; readonly answer: Promise<Response> } | undefined;
  return async (url, init) => {
    const token = refreshTokenOf(init?.body);
    if (token === null) return fetch(url, init);
    if (latest?.token !== token) {
      const started = { token, answer: fetch(url, init) };
      latest = started;
      const forget = () => {
        if (latest === started) latest = undefined;
      };
      isUsedUp(started).then(usedUp => usedUp || forget(), forget);
    }
    return (await latest.answer).clone();
  };
}

/** A service that sends no other token takes this one again, and gives a new answer each time. */
async function isUsedUp(renewal: {
  readonly token: string;
  readonly answer: Promise<Response>;
}): Promise<boolean> {
  const answer = await renewal.answer;
  if (!answer.ok) return false;
  const { refresh_token: next = renewal.token } = await answer.clone().json();
  return next !== renewal.token;
}

function refreshTokenOf(body: unknown): string | null {
  return body instanceof URLSearchParams && body.get('grant_type') === 'refresh_token'
    ? body.get('refresh_token')
    : null;
}
