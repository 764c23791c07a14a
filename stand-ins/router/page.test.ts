import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Browser } from '../../src/shell/chromium/browser.ts';
import { findBrowserProgram } from '../../src/shell/system/browser-program.ts';
import { temporaryFolder } from '../../test/support/temporary-folder.ts';
import { startStandInRouter } from './start.ts';

test('a developer signs in on the page, and stays signed in when the stand-in starts anew', async () => {
  const folder = temporaryFolder();
  const verifier = randomBytes(32).toString('base64url');
  const callback = await waitForCallback();
  const asked = new URLSearchParams({
    client: 'tarn-verdal-desktop',
    device: 'vera-laptop',
    challenge: hash('sha256', verifier, 'base64url'),
    port: String(callback.port),
    state: 'this attempt',
  });
  const first = await startStandInRouter({ folder });
  const exchange = (code: string | null, code_verifier: string) =>
    fetch(`${first.url}/app/v1/auth/device/exchange`, {
      method: 'POST',
      body: JSON.stringify({ code, code_verifier }),
    });
  const allow = async () => {
    await clickOn(`${first.url}/#authorize?${asked}`, '#sign-in:not([hidden]) .main:enabled');
    const answer = await callback.next();
    expect(answer.get('state')).toBe('this attempt');
    return answer.get('code');
  };
  const stolen = await allow();
  expect((await exchange(stolen, 'a guess')).status).toBe(400);
  expect((await exchange(stolen, verifier)).status).toBe(400);
  const { key, user } = await (await exchange(await allow(), verifier)).json();
  expect(user).toEqual({ name: 'Vera Lind', email: 'vera@example.org' });

  await first[Symbol.asyncDispose]();
  await using second = await startStandInRouter({ folder });
  expect(second.port).toBe(first.port);
  const headers = { authorization: `Bearer ${key}` };
  // The connection to the first one may still be taken for open.
  const status = async () => (await fetch(`${second.url}/v1/key`, { headers })).status;
  await expect.poll(status).toBe(200);
  expect(readFileSync(join(folder, 'accounts.json'), 'utf8')).not.toContain(key);
});

async function waitForCallback() {
  let heard = Promise.withResolvers<URLSearchParams>();
  const server = createServer(({ url = '' }, response) => {
    const { pathname, searchParams } = new URL(url, 'http://localhost');
    if (pathname === '/callback') heard.resolve(searchParams);
    response.end();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const next = async () => {
    const answer = await heard.promise;
    heard = Promise.withResolvers();
    return answer;
  };
  return { port: (server.address() as AddressInfo).port, next };
}

async function clickOn(address: string, selector: string): Promise<void> {
  const launch = {
    os: 'linux',
    folder: temporaryFolder(),
    domains: ['unused.invalid'],
    port: 1,
    unseen: true,
    locale: 'en',
    superuser: process.getuid?.() === 0,
  } as const;
  const program = findBrowserProgram({ os: launch.os, env: process.env });
  const browser = new Browser(program, launch, address);
  onTestFinished(() => browser.end());
  const { session } = await browser.firstPage;
  const found = `document.querySelector(${JSON.stringify(selector)})`;
  const evaluate = async (expression: string) => {
    const { result } = await session.send('Runtime.evaluate', { expression, returnByValue: true });
    return result.value;
  };
  await expect.poll(() => evaluate(`${found} !== null`)).toBe(true);
  await evaluate(`${found}.click()`);
}
