import { expect, test } from 'vitest';
import { scheduledTask } from '../../test/support/records/scheduled-task.ts';
import { openMainLayout } from '../../test/support/window/main-layout.ts';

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

test('a task that a server took over is one row, which changes what was seen of it', async () => {
  const remoteOwner = { connectionId: SERVER.id, jobId: null, phase: 'unknown' } as const;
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
  await row.getByRole('switch').click();
  await calls('remote.setJobEnabled').toEqual([[SERVER.id, 'job', 3, false]]);
  await row.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await calls('remote.removeJob').toEqual([[SERVER.id, 'job', 3]]);

  const stranded = page.getByRole('listitem', { name: 'stranded' });
  await stranded.getByText('Schedule transferred to the server').waitFor();
  expect(await stranded.getByRole('switch').count()).toBe(0);
  if (process.env.PICTURE) await page.screenshot({ path: process.env.PICTURE });
  await stranded.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await calls('scheduled.remove').toEqual([['stranded']]);
});
