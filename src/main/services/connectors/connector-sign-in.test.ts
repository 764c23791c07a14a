/** Signing in to a connector with a real provider and a real browser. */
import { expect, onTestFinished, test } from 'vitest';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import { openSitePage } from '../../../../test/support/window/component-page.ts';
import type { ConnectorServiceOptions } from './connector-options.ts';
import { ConnectorService } from './connector-service.ts';
import { signedInService, signInAt } from './fixtures/signed-in-service.ts';

test('the user signs in once, and the tokens are renewed from then on', async () => {
  const service = await signedInService();
  const profile = profileWith(service);
  await using browser = await openSitePage();
  const { page } = browser;
  const connectors = profile.start();

  const connected = Promise.all([connectors.connect('notes'), connectors.connect('notes')]);
  await Promise.race([connected, expect.poll(() => profile.opened.length).toBe(1)]);
  await signInAt(page, profile.opened[0]);
  expect(await page.textContent('body')).toBe('Sign-in complete. Return to Tarn Verdal.');
  expect(await connected).toEqual([1, 1]);
  const again = await page.reload();
  expect([again?.status(), await again?.text()]).toEqual([400, 'Invalid callback']);

  service.expireTokens();
  // Side by side, each finds its token expired.
  expect(await Promise.all([connectors.connect('notes'), connectors.connect('notes')])).toEqual([
    1, 1,
  ]);
  await connectors.close();
  const later = profile.start();
  await later.connect('notes', { interactive: false });
  expect(profile.opened).toHaveLength(1);
  expect(service.used).toHaveLength(2);
  for (const token of service.used) expect(JSON.stringify([...profile.rows])).not.toContain(token);

  await later.disconnect('notes');
  await expect(later.connect('notes', { interactive: false })).rejects.toThrow(
    'connector-reconnect-required',
  );
  expect(profile.opened).toHaveLength(1);
});

test('a sign-in ends when the connector is disconnected, and its way back leads nowhere', async () => {
  const service = await signedInService();
  const profile = profileWith(service);
  const connectors = profile.start();
  const connected = connectors.connect('notes');
  connected.catch(() => {});
  await Promise.race([connected, expect.poll(() => profile.opened.length).toBe(1)]);
  await connectors.disconnect('notes');
  await expect(connected).rejects.toThrow('connector-connect-cancelled');
  const query = new URL(profile.opened[0] ?? '').searchParams;
  const back = await fetch(`${query.get('redirect_uri')}?code=late&state=${query.get('state')}`);
  expect([back.status, profile.rows.get('notes')]).toEqual([400, null]);
});

/** What stays from one start of the service to the next. */
function profileWith({ entry }: Pick<Awaited<ReturnType<typeof signedInService>>, 'entry'>) {
  const vault = testVault();
  const rows = new Map<string, string | null>();
  const opened: string[] = [];
  const options: ConnectorServiceOptions = {
    read: id => rows.get(id) ?? null,
    write: (id, sealed) => rows.set(id, sealed),
    encrypt: async text => Buffer.from(await vault.encrypt(text)).toString('base64'),
    decrypt: sealed => vault.decrypt(Buffer.from(sealed, 'base64')),
    openExternal: async url => void opened.push(url),
    enabled: () => true,
    approve: async () => ({ decision: 'allow' }),
    catalogEntry: id => (id === entry.id ? entry : undefined),
    callbackPort: 0,
  };
  return {
    rows,
    opened,
    start() {
      const connectors = new ConnectorService(options);
      onTestFinished(() => connectors.close());
      return connectors;
    },
  };
}
