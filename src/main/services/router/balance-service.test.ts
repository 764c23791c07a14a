import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import type { BalanceSnapshot } from '../../../domain/account/router-records.ts';
import { BalanceService } from './balance-service.ts';
import { RouterClient } from './router-client.ts';

const RETRIES = [40, 40, 40];
const NOTHING_KNOWN = { balance: null, router: { kind: 'online' }, fetchedAt: null };

async function signedIn({ intervalMs = 60_000, retryDelaysMs = RETRIES } = {}) {
  const requests: string[] = [];
  const onRequest = ({ path }: { readonly path: string }) => void requests.push(path);
  const router = await startStandInRouter({ onRequest });
  const account = { key: router.issueKey().key as string | undefined };
  const onUnauthenticated = vi.fn(async () => {});
  const lines: string[] = [];
  const balance = new BalanceService({
    client: () => new RouterClient({ baseUrl: router.url }),
    key: () => account.key,
    onUnauthenticated,
    log: line => lines.push(line),
    intervalMs,
    retryDelaysMs,
  });
  const heard: BalanceSnapshot[] = [];
  balance.subscribe(snapshot => heard.push(snapshot));
  onTestFinished(() => {
    balance.stop();
    return router[Symbol.asyncDispose]();
  });
  const kinds = () => heard.map(snapshot => snapshot.router.kind);
  return { router, account, onUnauthenticated, lines, balance, heard, kinds, requests };
}

test('asks at once and then again and again, until it is stopped', async () => {
  const { router, balance, requests } = await signedIn({ intervalMs: 100 });
  balance.start();
  balance.start();
  await expect.poll(() => balance.current().balance?.balance).toBe(500);
  router.setBalance(7);
  await expect.poll(() => balance.current().balance?.balance).toBe(7);
  balance.stop();
  const { length } = requests;
  await pause(250);
  expect(requests.length).toBeLessThanOrEqual(length + 1);
});

test('a short outage shows nowhere, a long one after the last retry', async () => {
  const { router, balance, kinds, requests } = await signedIn();
  router.cause({ status: 503, times: 2 });
  await Promise.all([balance.refresh(), balance.refresh()]);
  await balance.refresh();
  await expect.poll(kinds).toEqual(['online']);
  expect(requests).toHaveLength(3);

  router.cause({ status: 503, times: 1 + RETRIES.length });
  await balance.refresh();
  await expect.poll(kinds).toEqual(['online', 'offline']);
  expect(balance.current().balance?.balance).toBe(500);
  expect(requests).toHaveLength(7);
  await balance.refresh();
  expect(kinds()).toEqual(['online', 'offline', 'online']);
});

test('waits as long as the router asks, but only with the key it asked', async () => {
  const { router, account, balance, heard, requests } = await signedIn();
  router.cause({ status: 429, retryAfter: '0' });
  await balance.refresh();
  await balance.refresh();
  expect(requests).toHaveLength(1);
  expect(heard.at(-1)?.router).toMatchObject({ kind: 'rate-limited', retryAfterSec: 1 });
  await expect.poll(() => balance.current().router.kind).toBe('online');
  expect(requests).toHaveLength(2);

  router.cause({ status: 429, retryAfter: '99999999' });
  await balance.refresh();
  account.key = router.issueKey().key;
  await balance.refresh();
  expect(balance.current().router.kind).toBe('online');
});

test('after a reset, neither late answers nor retries bring anything back', async () => {
  const { router, balance, requests } = await signedIn();
  router.cause({ delay: 100 });
  const late = balance.refresh();
  balance.reset();
  await late;
  expect(balance.current()).toEqual(NOTHING_KNOWN);

  router.cause({ status: 503, times: 9 });
  await balance.refresh();
  balance.reset();
  await pause(150);
  expect(requests).toHaveLength(2);
  expect(balance.current()).toEqual(NOTHING_KNOWN);
});

test('a refused key ends the sign-in, an odd answer is only logged', async () => {
  const { router, balance, onUnauthenticated, lines, heard } = await signedIn();
  router.cause({ broken: 'garbled' });
  await balance.refresh();
  expect(lines).toEqual(['credits failed: Router answered with malformed JSON']);
  router.revokeKeys();
  await balance.refresh();
  expect(onUnauthenticated).toHaveBeenCalledOnce();
  expect(heard).toEqual([]);
});
