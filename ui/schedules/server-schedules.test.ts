import { expect, test } from 'vitest';
import { activeState, device, peerView } from '../../src/application/computers/peers.fixture.ts';
import { scheduledTask } from '../../test/support/records/scheduled-task.ts';
import { openMainLayout } from '../../test/support/window/main-layout.ts';
import type { Answers } from '../../test/support/window/scripted-window.ts';

const SERVER = {
  id: '0123456789abcdef01234567',
  name: 'Attic',
  address: 'https://attic.example.org',
  username: 'tarn',
  kind: 'opencode',
  status: 'connected',
  version: '1',
  isolation: 'unverified',
  error: null,
  nameSource: 'custom',
} as const;
const JOB = {
  id: 'job',
  name: 'Morning brief',
  projectId: 'notes',
  revision: 3,
  enabled: true,
  ownership: 'server',
  ownershipGeneration: 1,
  activeRun: null,
  timezone: 'Asia/Tokyo',
  approvalMode: 'auto',
  nextRunAt: Date.UTC(2097, 0, 1),
  schedule: { kind: 'daily', time: '09:00' },
  localTaskId: 'taken',
} as const;

const HOME = '/var/lib/tarn-verdal/projects/notes/workspace';
const CHANGED = { ...JOB, revision: 4, schedule: { kind: 'daily', time: '10:00' } } as const;

async function openJobs(answers: Answers = {}) {
  const opened = await openMainLayout({
    'scheduled.list': [],
    'remote.list': [SERVER],
    'remote.jobs': [JOB],
    'remote.jobRuns': [],
    ...answers,
  });
  const { page } = opened;
  await page.getByRole('button', { name: /^Scheduled/ }).click();
  const row = page.getByRole('listitem', { name: 'Morning brief' });
  await row.waitFor();
  return { ...opened, row, dialog: page.getByRole('dialog') };
}

test.each(['unknown', 'server'] as const)(
  'a task that a server took over is one row, and is deleted where it has no job (%s)',
  async phase => {
    const remoteOwner = { connectionId: SERVER.id, jobId: null, phase };
    const { page, calls } = await openMainLayout({
      'scheduled.list': [scheduledTask('taken'), scheduledTask('stranded', { remoteOwner })],
      'remote.list': [SERVER],
      'remote.jobs': [JOB],
      'remote.jobRuns': [],
      'remote.setJobEnabled': JOB,
      'remote.removeJob': null,
      'scheduled.remove': null,
    });
    await page.getByRole('button', { name: /^Scheduled/ }).click();
    const row = page.getByRole('listitem', { name: 'Morning brief' });
    await row.getByText('Jan 1, 2097, 9:00 AM').waitFor();
    expect(await page.getByRole('listitem', { name: 'taken' }).count()).toBe(0);
    await page.keyboard.press('Control+k');
    await page.keyboard.type('morning\n');
    await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe(JOB.name);
    await row.getByRole('switch').click();
    await calls('remote.setJobEnabled').toEqual([[SERVER.id, 'job', 3, false]]);
    await row.getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
    await calls('remote.removeJob').toEqual([[SERVER.id, 'job', 3]]);

    const stranded = page.getByRole('listitem', { name: 'stranded' });
    await stranded.getByText('Schedule transferred to the server').waitFor();
    expect(await stranded.getByRole('switch').count()).toBe(0);
    await stranded.getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
    await calls('scheduled.remove').toEqual([['stranded']]);
  },
);

test('a job that has become another one is deleted only when the user has seen that', async () => {
  const { page, row, dialog, calls } = await openJobs();
  await page.evaluate(`Object.assign(scripted.answers, {
    'remote.removeJob': new Error('job-revision-conflict'),
    'remote.jobs': ${JSON.stringify([CHANGED])},
  })`);
  await row.getByRole('button', { name: 'Delete' }).click();
  const confirm = dialog.getByRole('button', { name: 'Delete' });
  await confirm.click();
  await dialog.getByText('Every day, 10:00').waitFor();
  expect(await confirm.isDisabled()).toBe(true);

  await page.evaluate(
    `Object.assign(scripted.answers, { 'remote.removeJob': null, 'remote.jobs': [] })`,
  );
  await dialog.getByRole('button', { name: 'Review schedule' }).click();
  await confirm.click();
  await dialog.waitFor({ state: 'detached' });
  await calls('remote.removeJob').toEqual([
    [SERVER.id, 'job', 3],
    [SERVER.id, 'job', 4],
  ]);
  await page.getByText('No scheduled tasks yet').waitFor();
});

test('a server that is away still shows what it has told, and is called back from there', async () => {
  const run = { id: 'run', jobId: 'job', sessionId: null, environmentId: null, completedAt: 2 };
  const taken = scheduledTask('taken', { lastRuns: [{ at: 1, chatId: null, status: 'skipped' }] });
  const { page, row, calls } = await openJobs({
    'scheduled.list': [taken],
    'remote.jobRuns': [{ ...run, dueAt: 2, state: 'error', error: 'schedule-run-deadline' }],
    'remote.connect': { ...SERVER, status: 'error', error: 'remote-connection-failed' },
  });
  const away = { port: 'remote', connections: [{ ...SERVER, status: 'disconnected' }] };
  await page.evaluate(`scripted.events.emit(${JSON.stringify(away)})`);
  await row.getByRole('button', { name: 'Reconnect' }).click();
  await calls('remote.connect').toEqual([[SERVER.id]]);
  await page.getByRole('status').getByText('Attic: ').waitFor();
  expect(await row.getByRole('button', { name: 'Run now' }).isDisabled()).toBe(true);
  await row.getByRole('button', { name: 'Run history' }).click();
  const runs = await row.getByRole('list', { name: 'Run history' }).innerText();
  expect(runs).toMatch(/Error · The run exceeded its time limit\.\s+.*Skipped · This computer/);
});

test('a job is changed where it works, also in a project that was made elsewhere', async () => {
  const settings = { directory: HOME, modelId: 'tarn/large', agent: 'verdal' } as const;
  const tools = { browser: true, computerUse: false, documents: false, connectors: [] };
  const whole = { ...JOB, ...settings, tools, prompt: 'Sum up the night', editable: true };
  const { button, page, row, calls } = await openJobs({
    'remote.jobs': [{ ...JOB, editable: true }],
    'remote.job': whole,
    'remote.projects': [{ id: 'notes', directory: HOME, name: 'Notes' }],
    'remote.capabilities': { version: '1', schedules: true, browser: true, connectors: false },
    'remote.models': [{ providerId: 'tarn', modelId: 'large', name: 'Large' }],
    'remote.updateJob': whole,
  });
  await row.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Name').fill('Evening brief');
  await page.getByLabel('Time', { exact: true }).fill('18:00');
  await button('Save').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const change = {
    name: 'Evening brief',
    prompt: 'Sum up the night',
    schedule: { kind: 'daily', time: '18:00' },
    timezone: 'Asia/Tokyo',
    enabled: true,
    projectId: 'notes',
    approvalMode: 'auto',
    tools,
    ...settings,
  };
  await calls('remote.updateJob').toEqual([[SERVER.id, 'job', 3, change]]);
});

test('where no tasks run on the computer, a new one is given to a server', async () => {
  const server = { ...SERVER, router: { status: 'linked' } };
  const projects = '/var/lib/tarn-verdal/projects';
  const executionTarget = { kind: 'remote', connectionId: SERVER.id, directory: projects };
  const { page, button, calls } = await openMainLayout(
    {
      'scheduled.list': [],
      'remote.list': [],
      'remote.jobs': [],
      'remote.jobRuns': [],
      'remote.defaultTarget': executionTarget,
      'remote.projects': [{ id: 'global', directory: projects, name: 'Attic' }],
      'remote.capabilities': { version: '1', schedules: true, browser: true, connectors: true },
      'remote.models': [{ providerId: 'tarn', modelId: 'large', name: 'Large' }],
      'remote.prepareProject': null,
      'remote.createJob': JOB,
    },
    true,
  );
  await page.getByRole('button', { name: /^Scheduled/ }).click();
  await page.getByRole('heading', { name: 'Scheduled tasks' }).waitFor();
  await button('New task').last().click();
  await page.keyboard.type('Brief');
  await page.getByLabel('What to do').fill('Sum up the night');
  await page.getByText('Your workspace server is not connected yet.').last().waitFor();
  expect(await button('Create task').isDisabled()).toBe(true);

  await page.evaluate(`(() => {
    scripted.answers['remote.prepareProject'] = settings => settings;
    scripted.events.emit(${JSON.stringify({ port: 'remote', connections: [server] })});
  })()`);
  await button('Create task').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const job = { name: 'Brief', projectId: 'global', modelId: 'tarn/large', directory: projects };
  await calls('remote.createJob').toMatchObject([[SERVER.id, job]]);
  await calls('scheduled.create').toEqual([]);
});

test('a task of a project in the cloud spends what its user has allowed', async () => {
  const remote = { connectionId: SERVER.id, projectId: 'notes', directory: '/workspace' };
  const { page, button, calls } = await openMainLayout({
    'settings.load': { language: 'en', projects: [{ path: '/home/me/Notes', name: '', remote }] },
    'scheduled.list': [],
    'remote.list': [{ ...SERVER, kind: 'cloud' }],
    'remote.jobs': [],
    'remote.jobRuns': [],
    'remote.projects': [{ id: 'notes', directory: '/workspace', name: 'Notes' }],
    'remote.capabilities': { version: '1', schedules: true, browser: true, connectors: true },
    'remote.models': [{ providerId: 'tarn', modelId: 'large', name: 'Large' }],
    'remote.createJob': JOB,
  });
  await page.getByRole('button', { name: /^Scheduled/ }).click();
  await page.getByRole('heading', { name: 'Scheduled tasks' }).waitFor();
  await button('New task').last().click();
  await page.keyboard.type('Brief');
  await page.getByLabel('What to do').fill('Sum up the night');
  expect(await page.getByLabel('Daily limit, ₽').count()).toBe(0);
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Project: / })
    .click();
  await page.getByRole('menu').getByText('Notes').first().click();
  await page.getByLabel('Limit per run, ₽').fill('12,5');
  await page.getByText("Set the task's and the day's budgets.").waitFor();
  expect(await button('Create task').isDisabled()).toBe(true);
  await page.getByLabel('Daily limit, ₽').fill('100');
  await button('Create task').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const cloudBudget = { currency: 'RUB', taskMicros: 12_500_000, dailyMicros: 100_000_000 };
  await calls('remote.createJob').toMatchObject([
    [SERVER.id, { projectId: 'notes', modelId: 'tarn/large', cloudBudget }],
  ]);
});

test('what a server of another computer starts is paused there, as it was seen here', async () => {
  const { page } = await openMainLayout({ 'scheduled.list': [], 'remote.list': [] });
  const peers = { state: activeState(device('desk')), views: { desk: peerView('desk') } };
  await page.evaluate(`(() => {
    const told = (window.told = []);
    scripted.app.sources.install(() => ({
      scheduled: { list: async () => [] },
      remote: {
        list: async () => [${JSON.stringify(SERVER)}],
        jobs: async () => [{ ...${JSON.stringify(JOB)}, enabled: told.length === 0 }],
        setJobEnabled: async (...job) => void told.push(job),
      },
      dispose() {},
    }));
    const { store } = scripted.app;
    store.patch({ peers: { ...store.get().peers, ...${JSON.stringify(peers)} } });
  })()`);
  await page.getByRole('button', { name: /^Scheduled/ }).click();
  const row = page.getByRole('listitem', { name: JOB.name });
  await row.getByRole('img', { name: 'On server Attic · On the computer The desk' }).waitFor();
  await row.getByRole('switch').click();
  await row.getByText('paused').waitFor();
  expect(await page.evaluate('told')).toEqual([[SERVER.id, 'job', 3, false]]);
});
