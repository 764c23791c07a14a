import { expect, test } from 'vitest';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { scheduledTask } from '../../test/support/records/scheduled-task.ts';
import { openMainLayout } from '../../test/support/window/main-layout.ts';

async function openSchedules(...tasks: readonly ScheduledTask[]) {
  const opened = await openMainLayout({
    'scheduled.list': tasks,
    'agent.listChats': [chat('kept', { status: 'error' }), chat('deleted', { deletedAt: 1 })],
  });
  const { page } = opened;
  // The clocks of Berlin skip the third hour of 28 March 2027.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setTimezoneOverride', { timezoneId: 'Europe/Berlin' });
  await page.getByRole('button', { name: /^Scheduled/ }).click();
  await page.getByRole('heading', { name: 'Scheduled tasks' }).waitFor();
  return {
    ...opened,
    row: (name: string) => page.getByRole('listitem', { name }),
    /** The main process takes every change of a task. */
    takeChanges: () =>
      page.evaluate(`scripted.answers['scheduled.update'] = (id, patch) => ({
        ...scripted.app.scheduled.byId(id), ...patch,
      })`),
  };
}

test('a time that the clock skips is refused with the reason, and the next one makes a task', async () => {
  const { page, button, row, calls } = await openSchedules();
  await page.getByText('No scheduled tasks yet').waitFor();
  await button('New task').last().click();
  const create = button('Create task');
  await page.keyboard.type('Offer');
  await page.getByLabel('What to do').fill('Send the offer');
  await page.getByRole('radio', { name: 'Once' }).click();
  const moment = page.getByLabel('Date and time');
  await moment.fill('2027-03-28T02:30');
  await page.getByText('Enter a valid date and time in this time zone.').waitFor();
  expect(await create.isDisabled()).toBe(true);
  await moment.fill('2007-03-28T03:30');
  await page.getByText('Choose a future date and time.').waitFor();
  expect(await create.isDisabled()).toBe(true);

  await moment.fill('2097-03-28T03:30');
  await page.evaluate('void (window.answer = scripted.hold("scheduled.create"))');
  await create.click();
  const schedule = { kind: 'once', at: Date.parse('2097-03-28T03:30+01:00') } as const;
  const made = { name: 'Offer', prompt: 'Send the offer', schedule, enabled: true };
  await calls('scheduled.create').toMatchObject([
    [{ ...made, settings: { isolation: 'process' } }],
  ]);
  await page.evaluate(`answer(${JSON.stringify(scheduledTask('offer', made))})`);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await row('Offer').innerText()).toContain('Once, Mar 28, 2097, 3:30 AM');
});

test('a single run that lies behind can be renamed, and stays paused if it was meanwhile', async () => {
  const past = scheduledTask('past', { schedule: { kind: 'once', at: 1 } });
  const { page, button, row, calls, takeChanges } = await openSchedules(past);
  await takeChanges();
  expect(await row('past').getByRole('switch').count()).toBe(0);
  await button('Edit').click();
  await page.evaluate('scripted.app.scheduled.toggleScheduledTask("past", false)');
  await page.getByLabel('Name').fill('Renamed');
  await page.keyboard.press('Enter');
  await row('Renamed').waitFor();
  const { schedule, settings } = past;
  await calls('scheduled.update').toEqual([
    ['past', { enabled: false }],
    ['past', { name: 'Renamed', prompt: 'past', schedule, settings, enabled: false }],
  ]);
});

test('several tasks are paused together and go on together, without those that lie behind', async () => {
  const { page, button, row, takeChanges } = await openSchedules(
    scheduledTask('a', { nextRunAt: 1, schedule: { kind: 'daily', time: '09:00' } }),
    scheduledTask('b', { schedule: { kind: 'once', at: 1 } }),
    scheduledTask('c', { enabled: false }),
  );
  await takeChanges();
  await page.getByRole('checkbox', { name: 'Select “a”' }).click();
  await page.keyboard.press('Control+a');
  await button('Disable').click();
  await page.getByText('Disabled: 1 task').waitFor();
  expect(await row('a').innerText()).toContain('Next run: paused');
  await button('Undo').click();
  await expect.poll(() => row('a').getByRole('switch').getAttribute('aria-checked')).toBe('true');
  expect(await row('c').innerText()).toContain('paused');
});

test('of past runs those chats can be opened that are still there, and tell how it went', async () => {
  const lastRuns = ['deleted', 'kept', 'gone'].map(
    (chatId, index) => ({ at: 3 - index, chatId, status: 'done' }) as const,
  );
  const { page, button, row, state } = await openSchedules(scheduledTask('brief', { lastRuns }));
  await row('brief').getByRole('button', { name: 'Run history' }).click();
  const history = page.getByRole('list', { name: 'Run history' });
  await history.waitFor();
  expect(await history.innerText()).toMatch(/Done.+Error.+Done/s);
  await button('Open chat').click();
  expect((await state()).activeChatId).toBe('kept');
});

test('a task that a search has found is brought into view', async () => {
  const tasks = Array.from({ length: 30 }, (_, i) => scheduledTask(`task ${i}`));
  const { page, row } = await openSchedules(...tasks);
  await page.keyboard.press('Control+k');
  await page.keyboard.type('task 29\n');
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('task 29');
  await page.waitForFunction(
    element => {
      const { top, bottom } = element?.getBoundingClientRect() ?? { top: -1, bottom: 0 };
      return top >= 0 && bottom <= innerHeight;
    },
    await row('task 29').elementHandle(),
  );
});
