/** A request that changed files in a repository, and how it is taken back. */
import { taskScript } from '../../stand-ins/router/script.ts';
import type { Screen, Stage } from './stage.ts';

const TASKS = {
  en: { task: 'Set up the project', next: 'Rewrite the plan', done: 'The plan is rewritten.' },
  ru: { task: 'Подготовь проект', next: 'Перепиши план', done: 'План переписан.' },
};
const SET_UP = `git init -q . && mkdir -p docs/drafts && seq 40 > docs/plan.md && seq 9 > docs/old.md &&
  git add . && git -c user.name=Vera -c user.email=vera@localhost commit -qm Begin`;
const REWRITE = `seq 5 60 > docs/plan.md && rm docs/old.md && seq 3 > docs/drafts/budget.md &&
  seq 7 > docs/drafts/schedule.md && head -c 11000000 /dev/zero > docs/photos.bin`;

export const UNDO_SCREENS: readonly Screen[] = [
  { name: 'chat-changes', open: changeFiles },
  { name: 'changes', open: showChanges },
  { name: 'changes-commit', open: askCommit },
  { name: 'search-in-files', open: searchFiles },
  { name: 'chat-undo', open: askUndo },
  { name: 'chat-undone', open: undo },
];

async function changeFiles({ app, profile, t }: Stage): Promise<void> {
  const { task, next, done } = TASKS[t.language];
  const run = (command: string) => [{ call: 'bash', with: { command, description: command } }];
  const answers = [run(SET_UP), [{ say: '✓' }], run(REWRITE), [{ say: done }]];
  profile.router.setScript(taskScript(answers, [{ say: task }]));
  await app.type(`${task}\n`);
  await app.see('✓');
  await app.type(`${next}\n`);
  await app.see(done);
  await app.see(t('chat.git.review'));
}

async function showChanges(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await changeFiles(stage);
  await app.click({ css: '[title="docs/plan.md"]' });
  await app.see({ css: '.diff-line' });
  await app.click(t('workspace.expand'));
}

async function askCommit(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await changeFiles(stage);
  await app.click(t('chat.git.review'));
  await app.click(t('git.commit'));
  await app.see({ css: '.commit-file' });
}

async function searchFiles(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await changeFiles(stage);
  await app.click({ name: t('workspace.files'), within: { css: '.workspace-toggles' } });
  await app.click({ name: t('files.side.search'), within: { css: '.files-side-head' } });
  await app.type('12');
  await app.click(t('files.find.toggleReplace'));
  await app.see({ css: '.text-search-match' });
  await app.click({ css: '.text-search-match' });
  await app.click(t('workspace.expand'));
}

async function askUndo(stage: Stage): Promise<void> {
  await changeFiles(stage);
  await stage.app.click(stage.t('chat.git.undo'));
  await stage.app.see(stage.t('undo.kind.added'));
}

async function undo(stage: Stage): Promise<void> {
  await askUndo(stage);
  await stage.app.click(stage.t('undo.confirm'));
  await stage.app.see(stage.t('undo.redo'));
}
