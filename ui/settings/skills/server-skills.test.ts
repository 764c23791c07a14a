import { expect, onTestFinished, test } from 'vitest';
import { routerLink, server } from '../../../test/support/records/server.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const REPORT = { name: 'report', description: 'Makes reports', enabled: true };
const COPY = {
  ...REPORT,
  ...{ digest: 'a'.repeat(64), updatedAt: 1, fileCount: 1, bytes: 1 },
  ...{ available: true, reason: null, missing: [] },
};
const TOUR = {
  ...{ ...COPY, name: 'tour', enabled: false, available: false },
  ...{ reason: 'dependency-missing', missing: ['ffmpeg'] },
};

async function openSkills(place: 'desktop' | 'web', answers: object) {
  const fixture = new URL('../dialog/settings.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show('${place}', ${JSON.stringify(answers)})`);
  await page.getByRole('button', { name: 'Skills', exact: true }).click();
  return { page, choose: (name: string) => page.getByRole('radio', { name }).click() };
}

test('a browser goes on with another server when the chosen one is removed', async () => {
  const own = server({ router: routerLink('linked') });
  const { page, choose } = await openSkills('web', {
    'remote.list': [own, server({ id: 'away', name: 'Away', status: 'disconnected' })],
    'remote.defaultTarget': { kind: 'remote', connectionId: 'own', directory: '/srv' },
    'remote.serverSkills': [TOUR],
  });
  await page.getByText('ffmpeg').waitFor();
  await choose('Away');
  await page.getByText('Server unavailable').waitFor();
  await page.evaluate(
    `host.events.emit({ port: 'remote', connections: [${JSON.stringify(own)}] })`,
  );
  await page.getByText('ffmpeg').waitFor();
});

test('skills go to a server only while the user agrees, and what can’t run there stays off', async () => {
  const { page, choose } = await openSkills('desktop', {
    'remote.list': [server(), server({ id: 'away', name: 'Away', status: 'disconnected' })],
    'remote.defaultTarget': { kind: 'remote', connectionId: 'own', directory: '/srv' },
    'remote.serverSkills': [TOUR],
    'remote.publishSkills': [TOUR, COPY],
    'skills.list': [{ ...REPORT, source: 'user', extraFiles: 0, updatedAt: 1 }],
  });
  const copy = page.getByRole('button', { name: 'Copy to server: report' });
  const consent = page.getByRole('checkbox', { name: /^Allow selected skills/ });

  await choose('Own');
  await page.getByText('Dependencies are missing on the server: ffmpeg').waitFor();
  expect(await page.getByRole('switch').isDisabled()).toBe(true);
  expect(await copy.isDisabled()).toBe(true);
  await consent.check();
  expect(await copy.isDisabled()).toBe(false);

  await choose('Away');
  await page.getByText('Server unavailable').waitFor();
  await copy.waitFor();
  expect([await copy.isDisabled(), await consent.isDisabled()]).toEqual([true, true]);

  await choose('Own');
  await page.getByText('ffmpeg').waitFor();
  expect(await consent.isChecked()).toBe(false);
  await consent.check();
  await page.evaluate(`host.answers['remote.serverSkills'] = ${JSON.stringify([TOUR, COPY])}`);
  await copy.click();
  await page.getByRole('button', { name: 'Update copy: report' }).waitFor();
  expect(await page.evaluate(`host.argumentsOf('remote.publishSkills')`)).toEqual([
    ['own', '/srv', ['report']],
  ]);
});
