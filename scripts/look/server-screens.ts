/** The user's servers in the settings, and the ways to add one. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { DIRECT_PROJECTS_DIRECTORY } from '../../src/domain/servers/server-tasks.ts';
import { startStandInServer } from '../../stand-ins/server/start.ts';
import { opensSettings } from './settings-screens.ts';
import type { Road, Screen, Stage } from './stage.ts';

const SERVER_NAME = 'Office';

export const SERVER_SCREENS: readonly Screen[] = [
  { name: 'servers-none', open: opensSettings('servers') },
  { name: 'servers', open: showServer, scrolls: '.settings-body' },
  { name: 'server-by-address', open: fillForm, scrolls: '.settings-body' },
  { name: 'server-enrolment', open: adds('remote.add.install'), scrolls: '.settings-body' },
  { name: 'server-cloud', open: adds('remote.cloud.title') },
  { name: 'task-place', open: choosePlace },
  { name: 'server-skills', open: showSkills, scrolls: '.settings-body' },
  { name: 'server-connectors', open: showConnectors },
  { name: 'server-memory', open: showMemory, scrolls: '.settings-body' },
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

/** One that the server can use, one that it can't, and one that it hasn't got. */
async function showSkills(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const server = await addDirect(stage);
  for (const name of ['weekly-report', 'price-list', 'window-tour']) {
    const body = name === 'window-tour' ? 'Ask osascript.' : 'Take the tables and sum them up.';
    await app.call('skills.save', null, { name, description: t('skills.bodyPlaceholder'), body });
  }
  await app.call('remote.publishSkills', ...server, ['weekly-report', 'window-tour']);
  await opensSettings('skills')(stage);
  await app.click(SERVER_NAME);
  await app.see(t('remote.capabilities.updateSkill'));
}

async function showConnectors(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const server = await addDirect(stage);
  await app.call('remote.configureConnector', ...server, {
    ...{ id: 'tool', name: 'GitHub Warehouse', url: '', enabled: true, shareCredentials: true },
    command: ['node', '/opt/tools/browser.ts'],
  });
  await opensSettings('connectors')(stage);
  await app.click(SERVER_NAME);
  await app.see('GitHub Warehouse');
  await app.click(t('settings.connectors.search'));
  await app.type('github');
  await app.click(`${t('common.add')}: GitHub`);
}

async function showMemory(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const [id] = await addDirect(stage);
  await app.call('memory.write', 'prices.md', t('skills.bodyPlaceholder'), `server:${id}`);
  await opensSettings('memory')(stage);
  await app.click(t('memory.scope'));
  await app.click(new RegExp(`^${SERVER_NAME}`));
  await app.click(t('memory.editFile', { name: 'prices.md' }));
}

async function addDirect(stage: Stage): Promise<readonly [id: string, directory: string]> {
  const { app, profile } = stage;
  const folder = join(profile.home, 'server');
  const server = stage.use(await startStandInServer({ folder, name: SERVER_NAME }));
  const { id } = (await app.call('remote.add', server.input)) as { readonly id: string };
  return [id, DIRECT_PROJECTS_DIRECTORY];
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
