/** The user's servers in the settings, and the ways to add one. */
import { join } from 'node:path';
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

async function fillForm(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await adds('remote.add.manual')(stage);
  await app.type('http://server.example.com');
  await app.click(t('remote.password'));
  await app.type('secret');
  await app.click(t('remote.advanced'));
  await app.click(t('remote.connect'));
}
