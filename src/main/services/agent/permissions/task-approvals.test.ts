import { expect, onTestFinished, test } from 'vitest';
import { type AskingChats, askingChats } from '../../../../../test/support/agent/asking-chats.ts';
import { PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type PermissionRule,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';

const { tools } = DEFAULT_TASK_SETTINGS;
const SERVER = { line: 'npm start', cwd: '/work', name: 'site', port: 3000, env: { MODE: 'dev' } };

const start =
  (remembered = false, server = SERVER) =>
  ({ approvals }: AskingChats) =>
    approvals.approvePreviewServer('one', server, remembered);
const read = ({ approvals }: AskingChats) => approvals.approveTerminal('one', 'read', 'tab 1');
const run =
  (command: string) =>
  ({ approvals }: AskingChats) =>
    approvals.approveTerminal('one', 'run', command);
const schedule = ({ approvals }: AskingChats) =>
  approvals.approveSchedule('one', { action: 'create', name: 'Report' }, 'Every day');

const rule = (pattern: string, action: PermissionRule['action']): Partial<TaskSettings> => ({
  permissionRules: [{ tool: 'bash', pattern, action }],
});
const AUTO = { approvals: 'auto' } as const;
const CARD = 'asks';

test.each<
  readonly [string, (chats: AskingChats) => Promise<unknown>, Partial<TaskSettings>, unknown]
>([
  ['a server', start(), AUTO, CARD],
  ['a server that the user remembers', start(true), {}, 'chat'],
  ['a server that a rule allows', start(), rule('MODE=* npm start', 'allow'), 'once'],
  ['a server whose variables no rule allows', start(), rule('npm start', 'allow'), CARD],
  [
    'a server whose variables are forbidden',
    start(true),
    rule('MODE=*', 'deny'),
    'task-rules-command-denied',
  ],
  [
    'a server of a task without servers',
    start(true),
    { tools: { ...tools, servers: false } },
    'task-servers-tool-disabled',
  ],
  ['a server of a plan', start(), { agent: PLAN_AGENT }, 'plan-mode-servers-forbidden'],
  ['a tab', read, {}, CARD],
  ['a tab in a task that asks for nothing', read, AUTO, undefined],
  ['a command in a task that asks for nothing', run('ls'), AUTO, undefined],
  ['a command that a rule asks for', run('ls'), { ...AUTO, ...rule('ls', 'ask') }, CARD],
  ['a command that a rule allows', run('ls -l'), rule('ls *', 'allow'), undefined],
  ['a command chained to an allowed one', run('ls -l; make'), rule('ls *', 'allow'), CARD],
  [
    'a forbidden command chained to another',
    run('ls && make all'),
    { ...AUTO, ...rule('make *', 'deny') },
    'task-rules-command-denied',
  ],
  ['a schedule', schedule, AUTO, CARD],
  ['a schedule of a plan', schedule, { agent: PLAN_AGENT }, 'agent-cannot-change-schedules'],
])('%s is judged by the settings of its task', async (_, use, settings, outcome) => {
  const chats = askingChats(settings);
  const asked = use(chats).catch((error: Error) => error.message);
  const result = chats.card() ? CARD : await asked;
  expect(result).toEqual(outcome);
});

test('a server card says what will run, and its answer is for the service that asked', async () => {
  const chats = askingChats();
  const asked = start()(chats);
  expect(chats.card()).toMatchObject({
    detail: 'npm start\n\nПапка: /work · окружение: MODE="dev"',
    outsideSandbox: false,
    actionLabel: { kind: 'preview', port: 3000, environment: 'MODE="dev"' },
  });
  await chats.answer('chat');
  expect(await asked).toBe('chat');
  const again = start()(chats);
  await chats.answer('reject');
  await expect(again).rejects.toThrow('server-start-not-approved');
});

test('a card shows no secret that the agent has put into a name', () => {
  rememberSecret('hidden-key');
  onTestFinished(() => forgetSecret('hidden-key'));
  const chats = askingChats();
  void chats.approvals.approveSchedule('one', { action: 'create', name: 'Use hidden-key' }, '');
  expect(chats.card()).toMatchObject({ actionLabel: { name: 'Use ***' } });
  expect(JSON.stringify(chats.card())).not.toContain('hidden-key');
});

test('what changed while the user decided counts', async () => {
  const chats = askingChats();
  const asked = schedule(chats);
  chats.change({ agent: PLAN_AGENT });
  await chats.answer('once');
  await expect(asked).rejects.toThrow('agent-cannot-change-schedules');
  chats.context.sessions.clear();
  await expect(read(chats)).rejects.toThrow('agent-cannot-use-terminal');
  chats.change({ agent: 'verdal' });
  await expect(read(chats)).rejects.toThrow('task-session-not-loaded');
});
