/** What the chips of the composer open, and what it says when nothing can be sent. */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { agentProfile } from '../../test/support/agent/agent-profile.ts';
import { finishedTask } from './first-task.ts';
import { openAgentSettings } from './settings-screens.ts';
import type { Screen, Stage } from './stage.ts';

const PROJECTS = {
  ru: ['Сайт магазина', 'Счета за март', 'Переезд'],
  en: ['Shop site', 'Invoices of March', 'Moving house'],
};
const AGENTS = { ru: ['Редактор', 'Бухгалтер'], en: ['Editor', 'Bookkeeper'] };

export const TASK_SCREENS: readonly Screen[] = [
  { name: 'task-folders', open: ({ app, t }) => app.click(t('composer.add')) },
  { name: 'task-project', open: chooseProject },
  { name: 'task-branch', open: showBranches },
  { name: 'task-new-branch', open: beginBranch },
  { name: 'chat-mention', open: mentionFile },
  { name: 'task-agent', open: chooseAgent },
  { name: 'task-isolation', open: stage => pressChip(stage, 'composer.isolation') },
  { name: 'task-network', open: allowDomains },
  { name: 'task-approvals', open: stage => pressChip(stage, 'composer.approvals') },
  { name: 'task-model', open: stage => pressChip(stage, 'composer.model') },
  { name: 'chat-context', open: showContext },
  { name: 'chat-cost', open: showCost },
  { name: 'chat-downloads', open: askForDownloads },
  { name: 'chat-languages', open: showLanguages },
  { name: 'task-no-money', open: spendEverything },
];

function pressChip({ app, t }: Stage, name: TextKey): Promise<void> {
  return app.click(new RegExp(`^${t(name)}: [^—]`));
}

async function showBranches(stage: Stage): Promise<void> {
  const { app, picked, t } = stage;
  const git = (...args: readonly string[]) => execFileSync('git', args, { cwd: picked });
  git('init', '--quiet', '--initial-branch=main');
  const identity = ['-c', 'user.name=Vera', '-c', 'user.email=vera@example.test'];
  git(...identity, 'commit', '--quiet', '--allow-empty', '--message=First');
  for (const branch of ['feature/search', 'release/2026', 'typos']) git('branch', branch);
  await pressChip(stage, 'composer.add');
  await app.click(t('folders.add'));
  await app.press('Escape');
  await app.click(t('git.branch.label', { branch: 'main' }));
}

async function askForDownloads(stage: Stage): Promise<void> {
  const { app, picked, t } = stage;
  for (const name of ['shop.ts', 'prices.py', 'start.sh']) writeFileSync(join(picked, name), '');
  await pressChip(stage, 'composer.add');
  await app.click(t('folders.add'));
  await app.press('Escape');
  await app.click({ css: '.composer textarea' });
  await finishedTask(stage);
  await pressChip(stage, 'composer.approvals');
  await app.click(new RegExp(`^${t('approvals.always')}`));
  await app.see(t('languageTools.ask.yes'));
}

async function showLanguages(stage: Stage): Promise<void> {
  await askForDownloads(stage);
  await openAgentSettings(stage);
}

async function beginBranch(stage: Stage): Promise<void> {
  await showBranches(stage);
  await stage.app.click(stage.t('git.branch.create'));
  await stage.app.type('typos');
}

async function chooseProject(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const updatedAt = Date.now();
  const projects = PROJECTS[t.language].map((name, index) => {
    return { name, path: `/home/vera/${name}`, mode: 'rw', updatedAt: updatedAt - index };
  });
  await app.call('settings.save', { projects });
  await pressChip(stage, 'composer.project');
  await app.click({ name: new RegExp(`^${projects[0]?.name}`), within: { css: '[role=menu]' } });
  await pressChip(stage, 'composer.project');
}

async function chooseAgent(stage: Stage): Promise<void> {
  const agents = AGENTS[stage.t.language].map(name => agentProfile(name.length.toString(), name));
  await stage.app.call('settings.save', { agents });
  await pressChip(stage, 'agentPicker.title');
  await stage.app.click(agents[0]?.name ?? '');
  await pressChip(stage, 'agentPicker.title');
}

async function mentionFile(stage: Stage): Promise<void> {
  await finishedTask(stage);
  await stage.app.type({ ru: 'Добавь чай в @з', en: 'Add tea to @n' }[stage.t.language]);
  await stage.app.see({ css: '.suggestion .file-icon' });
}

async function showContext(stage: Stage): Promise<void> {
  await finishedTask(stage);
  await stage.app.click({ css: '.context-button' });
}

async function showCost(stage: Stage): Promise<void> {
  await finishedTask(stage);
  stage.profile.router.setBalance(12.5);
  await stage.app.call('balance.refresh');
  await pressChip(stage, 'composer.cost');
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
