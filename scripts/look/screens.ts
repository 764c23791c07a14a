/** The screens of `npm run look`, and how a user gets to each. */
import type { Translator } from '../../src/application/texts/translator.ts';
import type { App } from '../../test/support/app.ts';
import type { AppProfile } from '../../test/support/app-profile.ts';
import {
  beginConversation,
  holdWholeConversation,
  summariseConversation,
  unfoldConversation,
} from './conversation.ts';

/** A new application, its surroundings, and the words of its language. */
export interface Stage {
  readonly app: App;
  readonly profile: AppProfile;
  readonly t: Translator;
}

export interface Screen {
  readonly name: string;
  readonly signedOut?: true;
  /** Goes there from the first screen. `profile.router.setScript` tells the model what to do. */
  readonly open?: (stage: Stage) => Promise<unknown>;
  /** What scrolls on a page that is longer than the window: the picture shows all of it. */
  readonly scrolls?: string;
}

export const SCREENS: readonly Screen[] = [
  { name: 'sign-in', signedOut: true, open: ({ app }) => app.see({ css: '.sign-in' }) },
  { name: 'sign-in-waiting', signedOut: true, open: beginSignIn },
  { name: 'sign-in-failed', signedOut: true, open: failSignIn },
  { name: 'new-task' },
  { name: 'chat', open: holdWholeConversation, scrolls: '.chat-body' },
  { name: 'chat-running', open: beginConversation },
  { name: 'chat-steps', open: unfoldConversation, scrolls: '.chat-body' },
  { name: 'chat-summary', open: summariseConversation, scrolls: '.chat-body' },
  { name: 'banner', open: runIntoDebt },
  { name: 'controls', open: showControls, scrolls: '.storybook' },
  { name: 'controls-menu', open: stage => pressSpecimen(stage, 'Menu, Popover') },
  { name: 'controls-dialog', open: stage => pressSpecimen(stage, 'Dialog') },
];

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

async function runIntoDebt({ app, profile, t }: Stage): Promise<void> {
  profile.router.setBalance(-12);
  await app.call('balance.refresh');
  await app.see(t('banner.negative'));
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
