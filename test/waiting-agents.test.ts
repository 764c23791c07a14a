import { expect, test } from 'vitest';
import { DECISION_HOLD_MS } from '../src/application/decisions/decisions-controller.ts';
import type { DecisionsSnapshot } from '../src/domain/decisions/decisions.ts';
import type { ModelAnswer, ModelRequest } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const COMMAND = 'sleep 300';
const TASKS = ['Первая', 'Вторая', 'Третья'];
const CHOICES = ['Осло', 'Рим'];

/** An answer can be taken back for a moment, which here lasts until `LET_GO`. */
const HOLD = `void (self.held = [], self.setTimeout = (wait => (act, time, ...values) =>
  time === ${DECISION_HOLD_MS} ? -held.push(act) : wait(act, time, ...values))(setTimeout))`;
const LET_GO = 'void held.splice(0).forEach(act => act())';

test('a command of the agent is seen and stopped', async () => {
  const { start } = await appOnDesktop(request =>
    request.tools.length > 0
      ? [{ call: 'bash', with: { command: COMMAND, description: 'Waits' } }]
      : [{ say: 'Ожидание' }],
  );
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await hands.writeIn('ru');
  await hands.type('Подожди');
  await hands.press('Enter');
  const panel = { css: '.activity-panel' };
  await app.see({ name: COMMAND, within: panel });
  const commands = () => app.processes().map(({ command }) => command);
  await expect.poll(commands).toContain(COMMAND);
  await hands.click('Остановить команду. Агент остановится вместе с ней');
  await expect.poll(commands).not.toContain(COMMAND);
  await app.see('Завершено: 1');
});

test('three chats that wait are led through by the keys alone, and each answer leaves once', async () => {
  const told: string[] = [];
  const play = ({ messages, tools }: ModelRequest): ModelAnswer => {
    const task = TASKS.find(name => messages.some(({ text }) => text.includes(name))) ?? '';
    if (tools.length === 0) return [{ say: task }];
    const last = messages.at(-1);
    if (last?.role !== 'tool') {
      const options = CHOICES.map(label => ({ label, description: '' }));
      const questions = [{ header: task, question: `${task}: куда?`, options }];
      return [{ call: 'question', with: { questions } }];
    }
    told.push(`${task}: ${CHOICES.filter(choice => last.text.includes(`="${choice}"`))}`);
    return [{ say: 'Спасибо' }];
  };
  const { start } = await appOnDesktop(play);
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await hands.writeIn('ru');
  for (const task of TASKS) {
    await hands.press('Control+n');
    await hands.type(task);
    await hands.press('Enter');
    await app.see(`${task}: куда?`);
  }
  const listed = async () => {
    const { open } = (await app.call('decisions.snapshot')) as DecisionsSnapshot;
    return open.map(({ part }) => part.type === 'question' && part.questions[0]?.header);
  };
  await expect.poll(listed).toEqual(TASKS);

  await app.evaluate(HOLD);
  await hands.click('Решения');
  const answer = async (task: string, key: string) => {
    await app.see({ name: `${task}: куда?`, within: { css: '.decision-card' } });
    await app.see({ css: '.question-option:not([aria-disabled])' });
    await hands.press(key);
  };
  await answer('Первая', '2');
  expect(await listed()).toEqual(TASKS);
  await answer('Вторая', 'Enter');
  await answer('Третья', '1');
  await app.see('Всё решено');
  await hands.click('Отменить');
  await answer('Третья', '2');
  await app.see('Всё решено');
  await app.evaluate(LET_GO);
  await expect.poll(() => told.toSorted()).toHaveLength(3);
  await expect.poll(listed).toEqual([]);
  expect(told.toSorted()).toEqual(['Вторая: Осло', 'Первая: Рим', 'Третья: Рим']);
});
