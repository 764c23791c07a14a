/** The screens of `npm run look`, and how a user gets to each. */

import type { TextKey } from '../../src/application/texts/translator.ts';
import { CALL_SCREENS } from './call-screens.ts';
import { COMPUTER_SCREENS } from './computer-screens.ts';
import {
  beginConversation,
  holdWholeConversation,
  summariseConversation,
  unfoldConversation,
} from './conversation.ts';
import { askedQuestion, finishedTask, runningCommand, runningTask } from './first-task.ts';
import { keepManyChats } from './many-chats.ts';
import { ONBOARDING_SCREENS } from './onboarding-screens.ts';
import { SCHEDULE_SCREENS } from './schedule-screens.ts';
import { SERVER_SCREENS } from './server-screens.ts';
import { opensSettings, SETTINGS_SCREENS } from './settings-screens.ts';
import type { Road, Screen, Stage } from './stage.ts';
import { TASK_SCREENS } from './task-screens.ts';
import { TROUBLE_SCREENS } from './trouble-screens.ts';
import { UNDO_SCREENS } from './undo-screens.ts';
import { WORKSPACE_SCREENS } from './workspace-screens.ts';

export const SCREENS: readonly Screen[] = [
  { name: 'sign-in', signedOut: true, open: ({ app }) => app.see({ css: '.sign-in' }) },
  { name: 'sign-in-waiting', signedOut: true, open: beginSignIn },
  { name: 'sign-in-failed', signedOut: true, open: failSignIn },
  ...ONBOARDING_SCREENS,
  { name: 'new-task' },
  ...TASK_SCREENS,
  { name: 'chat', open: holdWholeConversation, scrolls: '.chat-body' },
  { name: 'chat-running', open: beginConversation },
  { name: 'chat-steps', open: unfoldConversation, scrolls: '.chat-body' },
  { name: 'chat-summary', open: summariseConversation, scrolls: '.chat-body' },
  ...TROUBLE_SCREENS,
  { name: 'account-menu', open: presses('account.menu') },
  { name: 'settings-account', open: opensSettings('account') },
  { name: 'settings-usage', open: inTurn(finishedTask, opensSettings('usage')) },
  ...SETTINGS_SCREENS,
  ...SERVER_SCREENS,
  ...COMPUTER_SCREENS,
  { name: 'settings-appearance', open: opensSettings('appearance') },
  { name: 'settings-notifications', open: opensSettings('notifications') },
  { name: 'settings-startup', open: opensSettings('startup') },
  { name: 'settings-about', open: opensSettings('about') },
  { name: 'settings-search', open: inTurn(opensSettings('account'), searchesSettings) },
  { name: 'new-project', open: presses('nav.newProject') },
  { name: 'chat-queue', open: runningTask },
  { name: 'chat-question', open: askedQuestion },
  { name: 'chat-activity', open: runningCommand },
  { name: 'decisions', open: inTurn(askedQuestion, presses('nav.decisions')) },
  ...SCHEDULE_SCREENS,
  ...CALL_SCREENS,
  { name: 'chat-done', open: finishedTask },
  ...UNDO_SCREENS,
  ...WORKSPACE_SCREENS,
  { name: 'chat-menu', open: inTurn(finishedTask, openChatMenu) },
  { name: 'chat-move', open: inTurn(finishedTask, openChatMenu, presses('chats.move')) },
  {
    name: 'settings-archive',
    open: inTurn(finishedTask, openChatMenu, presses('chats.archive'), opensSettings('archive')),
  },
  { name: 'chat-without-list', open: inTurn(finishedTask, presses('chats.collapse')) },
  { name: 'all-chats', open: inTurn(keepManyChats, presses('nav.allChats')) },
  { name: 'all-chats-chosen', open: inTurn(keepManyChats, presses('nav.allChats'), chooseChats) },
  { name: 'project', open: inTurn(keepManyChats, openProject) },
  { name: 'search', open: inTurn(keepManyChats, presses('nav.search')) },
  { name: 'search-found', open: inTurn(keepManyChats, presses('nav.search'), typeFirstLetters) },
  { name: 'controls', open: showControls, scrolls: '.storybook' },
  { name: 'controls-menu', open: stage => pressSpecimen(stage, 'Menu, Popover') },
  { name: 'controls-dialog', open: stage => pressSpecimen(stage, 'Dialog') },
];

/** The control of that name, which may go on with its value after a colon. */
function presses(key: TextKey): Road {
  return ({ app, t }) => app.click(new RegExp(`^${RegExp.escape(t(key))}(:|$)`));
}

async function searchesSettings({ app, t }: Stage): Promise<void> {
  await app.click(t('settings.search'));
  await app.type(t('settings.account').slice(0, 2));
}

function inTurn(...roads: readonly Road[]): Road {
  return async stage => {
    for (const road of roads) await road(stage);
  };
}

async function openProject({ app }: Stage): Promise<void> {
  await app.click({ css: '.sidebar-group .sidebar-row-main' });
  await app.see({ css: '.project-figures' });
}

async function typeFirstLetters({ app, t }: Stage): Promise<void> {
  await app.type(t.language === 'ru' ? 'ярм' : 'fair');
  await app.gone(t('search.loading'));
}

async function chooseChats({ app }: Stage): Promise<void> {
  await app.see({ css: '.chat-table-row' });
  await app.evaluate(`document.querySelectorAll('.chat-table-row > .bulk-box')[1].click()`);
  await app.evaluate(`document.querySelectorAll('.chat-table-row > .bulk-box')[3].click()`);
}

async function openChatMenu({ app }: Stage): Promise<void> {
  await app.click({ css: 'nav [aria-current]' }, 'right');
  await app.see({ css: '[role=menu]' });
}

async function beginSignIn({ app, t }: Stage): Promise<void> {
  await app.click(t('auth.signIn'));
  await app.see(t('auth.waiting'));
}

async function failSignIn(stage: Stage): Promise<void> {
  const { app, profile, t } = stage;
  await beginSignIn(stage);
  profile.router.cause({ status: 503 });
  await profile.allowSignIn(app);
  await app.see(t('auth.failed'));
}

async function showControls({ app }: Stage): Promise<void> {
  await app.evaluate('void (location.hash = "#/storybook")');
  await app.see({ css: '.storybook' });
}

/** Opens the first thing that stands beside the name. */
async function pressSpecimen(stage: Stage, name: string): Promise<void> {
  await showControls(stage);
  await stage.app.evaluate(`(() => {
    const named = [...document.querySelectorAll('.specimen')].find(
      specimen => specimen.firstElementChild.textContent === ${JSON.stringify(name)},
    );
    named.scrollIntoView({ block: 'center' });
    named.querySelector('button').click();
  })()`);
}
