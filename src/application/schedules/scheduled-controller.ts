/** Everything that the user does with scheduled tasks. A failure is shown as a toast, never thrown. */
import { sameSchedule } from '../../domain/schedules/scheduled.ts';
import {
  type ScheduledTask,
  type ScheduledTaskInput,
  unattendedSettings,
} from '../../domain/schedules/scheduled-tasks.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { PeerSource } from '../computers/peer-source.ts';
import type { PeerSourceClient, PeerSources } from '../computers/peer-sources.ts';
import { capTaskFolders } from '../tasks/task-places.ts';

type Tasks = readonly ScheduledTask[];

interface ScheduledDeps extends Pick<ControllerDeps, 'store' | 'ports' | 'optimistic' | 'toasts'> {
  readonly sources: PeerSources;
}

export class ScheduledController {
  readonly #core: ScheduledDeps;

  constructor(core: ScheduledDeps) {
    this.#core = core;
  }

  byId(id: string): ScheduledTask | undefined {
    return this.#core.store.get().scheduledTasks.find(task => task.id === id);
  }

  /** Without an id a new task is made. Answers whether it was saved. */
  saveScheduledTask(input: ScheduledTaskInput, id?: string): Promise<boolean> {
    const prepared = { ...input, settings: unattendedSettings(capTaskFolders(input.settings)) };
    const saving =
      id === undefined ? this.#create(prepared) : this.#update(id, prepared, () => prepared);
    return this.#core.toasts.guarded(
      saving.then(() => true),
      false,
    );
  }

  async toggleScheduledTask(id: string, enabled: boolean): Promise<void> {
    const toggling = this.#update(id, { enabled }, ({ nextRunAt }) => ({
      enabled,
      nextRunAt: enabled ? nextRunAt : null,
    }));
    await this.#core.toasts.guarded(toggling, undefined);
  }

  async removeScheduledTask(id: string): Promise<void> {
    const removing = this.#core.optimistic.run(
      `schedule:${id}`,
      changingTasks(tasks => tasks.filter(task => task.id !== id)),
      () => this.#core.ports.scheduled.remove(id),
      'remove',
    );
    await this.#core.toasts.guarded(removing, undefined);
  }

  /** The run shows when the task is told anew. */
  async runScheduledNow(id: string): Promise<void> {
    await this.#core.toasts.guarded(this.#core.ports.scheduled.runNow(id), undefined);
  }

  /**
   * Changes what another computer starts by itself, shown at once as `change` has it. The caller shows
   * what fails.
   */
  changePeerSchedule(
    deviceId: string,
    id: string,
    change: (source: PeerSource) => PeerSource,
    act: (computer: PeerSourceClient) => Promise<unknown>,
    intent: string,
  ): Promise<void> {
    const { optimistic, sources } = this.#core;
    return optimistic.run(
      `source:${deviceId}:schedule:${id}`,
      {
        select: state => state.sources,
        change: (known: AppState['sources']) => {
          const source = known[deviceId];
          return source ? { sources: { ...known, [deviceId]: change(source) } } : {};
        },
      },
      async () => {
        await act(sources.client(deviceId));
        await sources.refresh(true);
      },
      intent,
      false,
    );
  }

  #update(
    id: string,
    patch: Partial<ScheduledTaskInput>,
    expected: (task: ScheduledTask) => Partial<ScheduledTask>,
  ): Promise<void> {
    const { optimistic, ports } = this.#core;
    return optimistic.run(
      `schedule:${id}`,
      changingTasks(tasks =>
        tasks.map(task => (task.id === id ? { ...task, ...expected(task) } : task)),
      ),
      async () => {
        const stored = await ports.scheduled.update(id, patch);
        // It may lack what was sent, such as a folder that is granted no more.
        this.#patchTasks(tasks => tasks.map(task => (task.id === id ? stored : task)));
      },
      JSON.stringify(patch),
      false,
    );
  }

  /** The new task is one row all the while, whether its event or its answer comes first. */
  #create(input: ScheduledTaskInput): Promise<void> {
    const { store, optimistic, ports } = this.#core;
    const known = new Set(store.get().scheduledTasks.map(({ id }) => id));
    const isNewTask = (task: ScheduledTask) =>
      !known.has(task.id) &&
      task.name === input.name &&
      task.prompt === input.prompt &&
      sameSchedule(task.schedule, input.schedule);
    const expected = expectedTask(input);
    let made = false;
    return optimistic.run(
      'schedule:create',
      changingTasks(tasks =>
        made ? tasks : [...tasks.filter(task => !isNewTask(task)), expected],
      ),
      async () => {
        const stored = await ports.scheduled.create(input);
        made = true;
        this.#patchTasks(tasks => [...tasks.filter(({ id }) => id !== stored.id), stored]);
      },
      JSON.stringify(input),
      false,
    );
  }

  #patchTasks(change: (tasks: Tasks) => Tasks): void {
    this.#core.store.patch(({ scheduledTasks }) => ({ scheduledTasks: change(scheduledTasks) }));
  }
}

function changingTasks(change: (tasks: Tasks) => Tasks) {
  return {
    select: ({ scheduledTasks }: { readonly scheduledTasks: Tasks }) => scheduledTasks,
    change: (tasks: Tasks) => ({ scheduledTasks: change(tasks) }),
  };
}

/** Stands in the list until the real one does. */
function expectedTask(input: ScheduledTaskInput): ScheduledTask {
  const now = Date.now();
  return {
    ...input,
    id: `schedule_req_${crypto.randomUUID().replaceAll('-', '')}`,
    createdAt: now,
    updatedAt: now,
    nextRunAt: null,
    lastRuns: [],
  };
}
