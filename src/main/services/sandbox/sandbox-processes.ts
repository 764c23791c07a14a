import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { InFlight, singleFlight } from '../../../shared/single-flight.ts';
import type { ChildHandle } from './sandbox-driver.ts';

type Step = () => void | Promise<void>;

/** Everything that runs in one process sandbox, so that a stop leaves nothing behind. */
export class SandboxProcesses {
  readonly #children = new Set<ChildHandle>();
  readonly #launches = new Set<Promise<unknown>>();
  readonly #stops = new SerialQueue();
  #accepts = true;
  #startedAt: number | null = null;

  /** Lets launches in again after a stop. */
  start(): void {
    this.#accepts = true;
    this.#startedAt = Date.now();
  }

  /** Nobody measures what the processes use: they share the computer with all others. */
  health(): SandboxState {
    if (this.#startedAt === null) return { kind: 'preparing', stage: 'start', progress: 0 };
    const uptimeSec = Math.trunc((Date.now() - this.#startedAt) / 1000);
    return { kind: 'ready', uptimeSec, cpu: 0, memoryMb: 0, diskMb: 0 };
  }

  /** Whatever starts a process does so in here: a stop waits for it, and then finds the process. */
  async launch<T>(work: () => T | Promise<T>): Promise<T> {
    if (!this.#accepts) throw new Error('sandbox-stopping');
    const running = Promise.resolve().then(work);
    this.#launches.add(running);
    try {
      return await running;
    } finally {
      this.#launches.delete(running);
    }
  }

  /** `dispose` releases what the child needed, once it is gone. A failed one may run again. */
  track(child: ChildHandle, dispose?: Step): ChildHandle {
    const cleanUp = singleFlight(async () => {
      await dispose?.();
      this.#children.delete(tracked);
    });
    const kills = new InFlight<void>();
    const tracked: ChildHandle = {
      ...child,
      kill: signal =>
        kills.run('kill', async () => {
          await child.kill(signal);
          await cleanUp();
        }),
    };
    this.#children.add(tracked);
    // What fails here is tried again, and told, when the sandbox stops.
    child.exited.then(cleanUp).catch(() => {});
    return tracked;
  }

  /** `dispose` releases the sandbox itself; it doesn't run while any process is left in there. */
  stop(dispose: Step = () => {}): Promise<void> {
    this.#accepts = false;
    return this.#stops.run('sandbox', async () => {
      await Promise.allSettled(this.#launches);
      const kills = [...this.#children].map(child => child.kill());
      const failures = (await Promise.allSettled(kills)).flatMap(kill =>
        kill.status === 'rejected' ? [kill.reason] : [],
      );
      if (failures.length > 1) throw new AggregateError(failures, 'process-stop-timeout');
      if (failures.length === 1) throw failures[0];
      await dispose();
      this.#startedAt = null;
    });
  }
}
