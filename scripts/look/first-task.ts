/** A new user's first task, typed into the window and done by the real engine. */
import { wordsFor } from '../../stand-ins/router/built-in-words.ts';
import { type ModelAnswer, taskScript } from '../../stand-ins/router/script.ts';
import type { Stage } from './stage.ts';

const TASKS = {
  en: 'Write a shopping list with "bread, milk, apples"',
  ru: 'Составь список покупок «хлеб, молоко, яблоки»',
};
const NEXT_TASKS = { en: 'Then add cheese', ru: 'Потом добавь сыр' };
const FOR_EVER_MS = 600_000;

export async function askedQuestion(stage: Stage): Promise<void> {
  const words = await giveTask(stage);
  await stage.app.see(words.question(words.file));
}

export async function finishedTask(stage: Stage): Promise<void> {
  const words = await giveTask(stage);
  await stage.app.click(words.checklist.label);
  await stage.app.see(words.done(words.file));
}

/** With the next message in its queue. */
export async function runningTask(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const { look, ask } = wordsFor(TASKS[t.language]);
  await giveTask(stage, [
    [{ say: look }, { call: 'read', with: { filePath: '.' } }],
    [{ say: ask }, { pause: FOR_EVER_MS }],
  ]);
  await app.see(ask);
  await app.type(`${NEXT_TASKS[t.language]}\n`);
}

/** It shows in the panel beside the chat. */
export async function runningCommand(stage: Stage): Promise<void> {
  const { look } = wordsFor(TASKS[stage.t.language]);
  await giveTask(stage, [
    [{ say: look }, { call: 'bash', with: { command: 'sleep 300', description: look } }],
  ]);
  await stage.app.see('sleep 300');
}

/** Without answers the built-in agent does it. Gives what that one can say. */
async function giveTask({ app, profile, t }: Stage, answers?: readonly ModelAnswer[]) {
  const task = TASKS[t.language];
  if (answers) profile.router.setScript(taskScript(answers, [{ say: task }]));
  await app.type(task);
  await app.click(t('composer.send'));
  return wordsFor(task);
}
