import { expect, onTestFinished, test } from 'vitest';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { ScheduleSpec } from '../../../../domain/schedules/scheduled.ts';
import type { RemoteJobDraft } from '../../../../domain/servers/server-jobs.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { SchedulerService } from '../../schedules/scheduler-service.ts';
import type { Store } from '../../store/store.ts';
import { RemoteJobsService } from './remote-jobs-service.ts';

type Server = Awaited<ReturnType<typeof chatsOnServer>>;

const DAILY: ScheduleSpec = { kind: 'daily', time: '09:00' };
const ONCE: ScheduleSpec = { kind: 'once', at: Date.now() + 24 * 3_600_000 };

test.each([
  ['a repeating schedule', DAILY],
  ['a single run', ONCE],
])('%s is handed over once, wherever the application is killed', async (_, schedule) => {
  const place = await chatsOnServer('opencode');
  const { server, store, connectionId } = place;
  const activations: string[] = [];
  let taskId = '';
  server.onRequest(({ body }) => {
    if (!body.includes('"jobs.activate"')) return;
    activations.push(taskId);
    expect(store.getScheduled(taskId)).toMatchObject({ enabled: false, nextRunAt: null });
  });
  let wasKilled = true;
  for (let steps = 0; wasKilled; steps++) {
    const whole = applicationOn(place);
    taskId = (await whole.scheduler.create({ ...TASK, schedule })).id;
    const draft = { ...jobOf(place), schedule, requestId: `request_${steps}`, localTaskId: taskId };
    wasKilled = await applicationOn(place, steps)
      .jobs.create(connectionId, draft)
      .then(
        () => false,
        () => true,
      );

    const { jobs, scheduler } = applicationOn(place);
    const job = await jobs.create(connectionId, draft);
    const all = (await jobs.list(connectionId)).filter(it => it.localTaskId === taskId);
    expect(all).toMatchObject([{ id: job.id, ownership: 'server', enabled: true }]);
    expect(activations.filter(id => id === taskId)).toHaveLength(1);
    expect(scheduler.get(taskId)).toMatchObject({
      enabled: false,
      remoteOwner: { connectionId, jobId: job.id, phase: 'server' },
    });
    await expect(scheduler.update(taskId, { enabled: true })).rejects.toThrow('owned-by-server');
    await jobs.remove(connectionId, job.id, job.revision);
    await expect(jobs.create(connectionId, draft)).rejects.toThrow('remote-schedule-revoked');
  }
  expect(activations.length).toBeGreaterThan(8);
});

test('a job that the server has made without an answer is completed from its row', async () => {
  const place = await chatsOnServer('opencode');
  const { server, connectionId } = place;
  const { jobs, scheduler } = applicationOn(place);
  const { id: localTaskId } = await scheduler.create({ ...TASK, schedule: DAILY });
  server.cause({ operation: 'jobs.create', what: 'lost' });
  await expect(jobs.create(connectionId, { ...jobOf(place), localTaskId })).rejects.toThrow();
  expect(scheduler.get(localTaskId)?.remoteOwner).toMatchObject({ phase: 'unknown', jobId: null });
  const [pending] = await jobs.list(connectionId);
  expect(pending).toMatchObject({ ownership: 'pending', nextRunAt: null });
  const done = await jobs.resume(connectionId, pending?.id ?? '', pending?.revision ?? 0);
  expect(done).toMatchObject({ id: pending?.id, ownership: 'server', localTaskId });
});

test.each([
  ['opencode', { operation: 'jobs.create', what: 'lost' }],
  ['supervisor', { method: 'POST', path: /\/jobs$/, what: 'lost' }],
] as const)(
  'a job that was removed on its server (%s) is never made again',
  async (kind, trouble) => {
    const place = await chatsOnServer(kind);
    const { server, connectionId } = place;
    const { jobs } = applicationOn(place);
    server.cause(trouble);
    await expect(jobs.create(connectionId, jobOf(place))).rejects.toThrow();
    const [job] = await jobs.list(connectionId);
    await expect(jobs.remove(connectionId, job?.id ?? '', 9)).rejects.toThrow('revision-conflict');
    await jobs.remove(connectionId, job?.id ?? '', job?.revision ?? 0);
    await expect(jobs.create(connectionId, jobOf(place))).rejects.toThrow(
      'remote-schedule-revoked',
    );
    expect(await jobs.list(connectionId)).toEqual([]);
  },
);

const TASK = {
  name: 'Brief',
  prompt: 'Sum up the night',
  settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'process' },
  enabled: true,
} as const;

function jobOf({ settings, projectId }: Server): RemoteJobDraft {
  return {
    name: TASK.name,
    prompt: TASK.prompt,
    projectId,
    modelId: `tarn/${settings().modelId}`,
    approvalMode: 'auto',
    schedule: DAILY,
    timezone: 'UTC',
    enabled: true,
  };
}

/** As after a start. It dies after that many steps: nothing it does from then on reaches anybody. */
function applicationOn(place: Server, stepsToLive = Number.POSITIVE_INFINITY) {
  let left = stepsToLive;
  const step = () => {
    left -= 1;
    if (left < 0) throw new Error('killed');
  };
  const store = new Proxy(place.store, {
    get(target, name) {
      const member = Reflect.get(target, name, target);
      if (typeof member !== 'function') return member;
      return (...args: unknown[]) => {
        if (name === 'setSetting' || name === 'putScheduled') step();
        return member.apply(target, args);
      };
    },
  }) as Store;
  const scheduler = new SchedulerService({
    store,
    canRun: () => true,
    isBusy: () => false,
    prepareSettings: async settings => settings,
    run: async () => 'chat',
    closing: () => false,
    emit: () => {},
    log: () => {},
  });
  const { connections } = place;
  const jobs = new RemoteJobsService({
    store,
    connections: {
      get: id => connections.get(id),
      projects: id => connections.projects(id),
      models: () => connections.models(),
      requestControl: (...call) => connections.requestControl(...call),
      async directControl(...call) {
        step();
        const answer = await connections.directControl(...call);
        step();
        return answer;
      },
    },
    claimLocalTask: (...task) => scheduler.claimRemoteHandoff(...task),
    ownerChanged: taskId => scheduler.ownerChanged(taskId),
  });
  onTestFinished(() => scheduler.stop());
  return { scheduler, jobs };
}
