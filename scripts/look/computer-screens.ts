/** The user's other computers: what each may do, and how one is watched and driven. */
import type { RemoteControlState } from '../../src/domain/computers/remote-control.ts';
import type { App } from '../../test/support/application/app.ts';
import { systemSpeaks } from '../../test/support/application/app-process.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { keepManyChats } from './many-chats.ts';
import { opensSettings } from './settings-screens.ts';
import type { Screen, Stage } from './stage.ts';

const NAMES = {
  ru: ['Домашний компьютер', 'Ноутбук'],
  en: ['Home computer', 'Laptop'],
} as const;

const RECENT_CHAT = { css: '.sidebar-group:last-child .sidebar-row-main' };

export const COMPUTER_SCREENS: readonly Screen[] = [
  { name: 'settings-remote', open: opensSettings('remote'), scrolls: '.settings-body' },
  { name: 'settings-remote-on', open: allowDriving, scrolls: '.settings-body' },
  { name: 'settings-remote-code', open: linkAuthenticator },
  { name: 'computers', open: listComputers },
  { name: 'computer-driven', open: driveComputer },
  { name: 'computer-watched', open: watchComputer },
  { name: 'computer-chat', open: openWatchedChat },
  { name: 'computer-project', open: openWatchedProject },
  { name: 'computer-folders', open: chooseFolderThere },
  { name: 'computer-away', open: writeToAway },
  { name: 'all-chats-everywhere', open: listAllChats },
  { name: 'all-chats-everywhere-chosen', open: chooseAmongAll },
  { name: 'search-everywhere', open: searchAll },
];

async function allowDriving(stage: Stage): Promise<void> {
  await secondComputer(stage);
  await stage.app.call('remoteControl.enable');
  await opensSettings('remote')(stage);
  await stage.app.see(stage.t('peers.policy.awake'));
}

async function linkAuthenticator(stage: Stage): Promise<void> {
  await allowDriving(stage);
  await stage.app.click(stage.t('peers.policy.web'));
  await stage.app.see({ css: '.qr-code' });
}

async function listComputers(stage: Stage): Promise<void> {
  await secondComputer(stage);
  await stage.app.click({ css: '.switcher' });
}

async function driveComputer(stage: Stage): Promise<void> {
  await listComputers(stage);
  await stage.app.click(new RegExp(`^${NAMES[stage.t.language][1]}`));
  await stage.app.gone(stage.t('peers.newTaskHere'));
  await stage.app.see({ css: '.switcher.is-remote' });
}

async function watchComputer(stage: Stage): Promise<void> {
  const { other, ownId } = await secondComputer(stage);
  await other.call('remoteControl.setPolicy', { levels: { [ownId]: 'view' } });
  await stage.app.click({ css: '.switcher' });
  await stage.app.click(new RegExp(`^${NAMES[stage.t.language][1]}`));
  await stage.app.see({ css: '.switcher.is-remote' });
}

async function openWatchedChat(stage: Stage): Promise<void> {
  await watchComputer(stage);
  await stage.app.click(RECENT_CHAT);
  await stage.app.see({ css: '.composer' });
}

async function openWatchedProject(stage: Stage): Promise<void> {
  await watchComputer(stage);
  await stage.app.click({ css: '.sidebar-group .sidebar-row-main' });
  await stage.app.see({ css: '.chat-table-row' });
}

async function chooseFolderThere(stage: Stage): Promise<void> {
  await driveComputer(stage);
  await stage.app.click(stage.t('composer.add'));
  await stage.app.click(stage.t('folders.add'));
  await stage.app.see({ css: '.peer-picker-list[aria-busy=false]' });
}

async function writeToAway(stage: Stage): Promise<void> {
  const { other } = await secondComputer(stage);
  await other.stop();
  await stage.app.click({ css: '.switcher' });
  await stage.app.click(new RegExp(`^${NAMES[stage.t.language][1]}`));
  await stage.app.click(RECENT_CHAT);
  await stage.app.see({ css: '.peer-notice' });
}

async function chooseAmongAll(stage: Stage): Promise<void> {
  await keepManyChats(stage);
  await listAllChats(stage);
  await stage.app.evaluate(`document.querySelector('.chat-table-row > button.bulk-box').click()`);
  await stage.app.see({ css: '.bulk-bar' });
}

async function listAllChats(stage: Stage): Promise<void> {
  await secondComputer(stage);
  await stage.app.click(stage.t('nav.allChats'));
  await stage.app.see({ css: '.chat-table-row' });
}

async function searchAll(stage: Stage): Promise<void> {
  await secondComputer(stage);
  await stage.app.click(stage.t('nav.search'));
  await stage.app.see({ css: '.search-result' });
}

/** One with many chats, which lets this one drive it. */
async function secondComputer(stage: Stage) {
  const { app, profile, t } = stage;
  const second = stage.use(await createAppProfile({ router: profile.router }));
  const other = await second.start({ env: systemSpeaks(t.language) });
  await keepManyChats({ ...stage, app: other, profile: second });
  const [ownId, otherId] = [await deviceId(app), await deviceId(other)];
  const [ownName, otherName] = NAMES[t.language];
  await app.call('remoteControl.rename', ownId, ownName);
  await app.call('remoteControl.rename', otherId, otherName);
  await other.call('remoteControl.enable');
  await app.see({ css: '.switcher' });
  return { other, ownId };
}

async function deviceId(app: App): Promise<string> {
  for (;;) {
    const state = (await app.call('remoteControl.state')) as RemoteControlState;
    if (state.connected && state.device) return state.device.id;
  }
}
