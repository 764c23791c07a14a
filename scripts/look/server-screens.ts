/** The user's servers in the settings, and the ways to add one. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { startStandInServer } from '../../stand-ins/server/start.ts';
import { opensSettings } from './settings-screens.ts';
import type { Road, Screen, Stage } from './stage.ts';

export const SERVER_SCREENS: readonly Screen[] = [
  { name: 'servers-none', open: opensSettings('servers') },
  { name: 'servers', open: showServer, scrolls: '.settings-body' },
  { name: 'server-by-address', open: fillForm, scrolls: '.settings-body' },
  { name: 'server-enrolment', open: adds('remote.add.install'), scrolls: '.settings-body' },
  { name: 'server-cloud', open: adds('remote.cloud.title') },
  { name: 'task-place', open: choosePlace },
  { name: 'server-result', open: showResult, scrolls: '.settings-body' },
  { name: 'server-storage', open: showStorage, scrolls: '.settings-body' },
];

function adds(way: TextKey): Road {
  return async stage => {
    await opensSettings('servers')(stage);
    await stage.app.click(stage.t('remote.add'));
    await stage.app.click(stage.t(way));
  };
}

async function showServer(stage: Stage): Promise<void> {
  const { app, t, profile } = stage;
  const server = stage.use(await startStandInServer({ folder: join(profile.home, 'server') }));
  await app.call('remote.add', server.input);
  const { serverId } = await profile.router.enrolServer();
  await app.call('remote.importAccountServer', serverId);
  await opensSettings('servers')(stage);
  await app.click(t('remote.unified.details'));
  await app.see(t('remote.update.version'));
}

async function choosePlace({ app, t, profile }: Stage): Promise<void> {
  const { serverId } = await profile.router.enrolServer();
  await app.call('remote.importAccountServer', serverId);
  const openPlaces = () => app.click(new RegExp(`^${t('remote.target')}:`));
  await openPlaces();
  await app.click({ css: '[role=radio]:not([aria-checked=true])' });
  await app.gone({ css: '[role=radiogroup]' });
  await openPlaces();
}

async function fillForm(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await adds('remote.add.manual')(stage);
  await app.type('http://server.example.com');
  await app.click(t('remote.password'));
  await app.type('secret');
  await app.click(t('remote.advanced'));
  await app.click(t('remote.connect'));
}

/** A folder on a managed server, and the changes with which it comes back. */
async function showResult(stage: Stage): Promise<void> {
  const { app, t, profile, picked } = stage;
  const folder = join(profile.home, 'managed');
  const server = stage.use(await startStandInServer({ folder, kind: 'supervisor' }));
  const files = ['plan.md', 'prices.csv', 'old/draft.md', '.env'];
  for (const file of files) write(picked, file, 'first\n');
  const { id } = (await app.call('remote.add', server.input)) as { readonly id: string };
  const grant = (await app.call('remote.prepareTransfer', id, 'shop')) as { readonly id: string };
  await app.call('remote.publishTransfer', grant.id);
  const environment = await server.leaveResult('shop', {
    'plan.md': 'second\n',
    'prices.csv': 'theirs\n',
    'reports/week.md': 'new\n',
  });
  write(picked, 'prices.csv', 'mine\n');
  const applied = await app.call('remote.stageResult', grant.id, environment);
  await app.call('remote.applyResult', (applied as { readonly id: string }).id, ['plan.md']);
  await opensSettings('servers')(stage);
  await app.click(t('remote.unified.details'));
  await app.click({ css: '.server-grant [role=combobox]' });
  await app.click(environment);
  await app.click(t('remote.transfer.reviewResult'));
  await app.see(t('remote.transfer.apply'));
  await app.click(t('remote.transfer.recovery'));
}

async function showStorage(stage: Stage): Promise<void> {
  const { app, t, profile } = stage;
  const region = await profile.router.cloud.region();
  const { id } = (await app.call('remote.addCloud', 'north')) as { readonly id: string };
  const project = await region.addProject('Shop', { 'plan.md': 'first\n' });
  await region.leaveResult(project, { 'plan.md': 'second\n' });
  await app.call('remote.cloudStorage', id);
  await opensSettings('servers')(stage);
  await app.click(t('remote.unified.details'));
  await app.see(t('remote.storage.source'));
}

function write(folder: string, path: string, text: string): void {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}
