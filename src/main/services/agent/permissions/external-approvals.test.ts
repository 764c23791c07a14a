import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import {
  type AskingChats,
  askingChats,
  CLICK,
} from '../../../../../test/support/agent/asking-chats.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';

const { tools } = DEFAULT_TASK_SETTINGS;
afterEach(() => void vi.useRealTimers());

test('the user answers for one action, or for the place in the whole chat', async () => {
  const { approvals, click, asked, answer, change } = askingChats();
  const once = click();
  expect(await asked()).toMatchObject({ resource: 'Рабочий стол · Mail', outsideSandbox: true });
  await answer('once');
  expect(await once).toMatchObject({ decision: 'allow', holder: 'one' });

  const late = click();
  await asked();
  change({ reasoningEffort: 'low' });
  await answer('chat');
  expect(await late).toMatchObject({ decision: 'allow' });
  const whole = click();
  await answer('chat');
  await whole;
  expect(await click()).toMatchObject({ decision: 'allow' });
  const elsewhere = approvals.approveHostAction('tools of one', { ...CLICK, grant: 'Bank' });
  await answer('reject', 'Never');
  expect(await elsewhere).toMatchObject({ decision: 'deny', note: 'Never' });
});

test.each([
  ['timedOut', () => vi.advanceTimersByTime(600_000)],
  ['cancelled', ({ abort }) => abort.abort()],
  ['taskStopped', ({ approvals }) => approvals.cancelHostApprovals('one', 'Задача остановлена')],
  [
    'environmentStopped',
    ({ approvals }) => approvals.cancelHostApprovals(null, 'Окружение остановлено'),
  ],
  [
    'toolDisabled',
    async ({ approvals, change }) => {
      change({ tools: { ...tools, computerUse: false } });
      await approvals.refreshPermissions('one');
    },
  ],
] satisfies readonly (readonly [string, (chats: AskingChats) => unknown])[])(
  'a card that nobody answers ends as %s',
  async (noteLabel, end) => {
    vi.useFakeTimers();
    const chats = askingChats();
    const { context, click, card, asked } = chats;
    const approval = click();
    await asked();
    expect(context.chat('one')?.status).toBe('awaiting');
    await end(chats);
    expect(await approval).toMatchObject({ decision: 'deny' });
    expect(card()).toMatchObject({ decision: 'reject', noteLabel });
    expect(context.chat('one')?.status).toBe('running');
  },
);

test('an answer does not allow what has been switched off meanwhile', async () => {
  const { click, asked, answer, change } = askingChats();
  const approval = click();
  await asked();
  change({ agent: PLAN_AGENT });
  await answer('once');
  expect(await approval).toEqual({ decision: 'deny' });
});

test('the chat whose agent calls a connector is asked, whoever else is at work', async () => {
  const { context, approvals, answer, asked } = askingChats();
  const send = { tool: 'send', args: { to: 'vera' } };
  const callFrom = (folder: string) =>
    approvals.approveConnectorAction('mail', send, async () => folder);
  context.patchChat('two', { status: 'running' });
  const call = callFrom('/tools of one');
  expect(await asked()).toMatchObject({ action: 'Mail: send', detail: '{\n  "to": "vera"\n}' });
  await answer('chat');
  expect(await call).toMatchObject({ decision: 'allow' });
  expect(await callFrom('/tools of one')).toEqual({ decision: 'allow' });
  expect(await callFrom('/of nobody')).toEqual({ decision: 'deny' });
});

test('the browser opens files of the task, and none to which a link leads', async () => {
  const { context, approvals } = askingChats();
  const folder = context.workFolder('one');
  mkdirSync(folder);
  const outside = join(temporaryFolder(), 'secret.html');
  const page = join(folder, 'page.html');
  const link = join(folder, 'link.html');
  for (const file of [outside, page]) writeFileSync(file, '');
  symlinkSync(outside, link);
  const task = await approvals.browserTask('tools of one', new AbortController().signal);
  expect(await task.resolveFile(page)).toBe(page);
  await expect(task.resolveFile(link)).rejects.toThrow('File is outside this task');
  context.markStopped('one');
  await expect(task.resolveFile(page)).rejects.toThrow('Browser request cancelled');
});
