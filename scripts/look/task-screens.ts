/** What the chips of the composer open, and what it says when nothing can be sent. */
import type { TextKey } from '../../src/application/texts/translator.ts';
import type { Screen, Stage } from './stage.ts';

export const TASK_SCREENS: readonly Screen[] = [
  { name: 'task-folders', open: ({ app, t }) => app.click(t('composer.add')) },
  { name: 'task-isolation', open: stage => pressChip(stage, 'composer.isolation') },
  { name: 'task-network', open: allowDomains },
  { name: 'task-approvals', open: stage => pressChip(stage, 'composer.approvals') },
  { name: 'task-model', open: stage => pressChip(stage, 'composer.model') },
  { name: 'task-no-money', open: spendEverything },
];

function pressChip({ app, t }: Stage, name: TextKey): Promise<void> {
  return app.click(new RegExp(`^${t(name)}: [^—]`));
}

async function allowDomains(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await pressChip(stage, 'composer.network');
  await app.click(t('network.allowlist'));
  await pressChip(stage, 'composer.network');
  await app.click(t('network.addDomain'));
  await app.type('wikipedia.org\n*.example.com\nno/domain');
}

async function spendEverything(stage: Stage): Promise<void> {
  const { app, profile, t } = stage;
  await pressChip(stage, 'composer.model');
  await app.click(/^Stand-in Large, /);
  profile.router.setBalance(0);
  await app.call('balance.refresh');
  await app.see(t('composer.blocked.switch'));
}
