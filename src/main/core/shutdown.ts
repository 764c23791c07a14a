/** The one order in which the services close, whatever the order in which they were built. */
import { singleFlight } from '../../shared/single-flight.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import { log } from '../services/log/log.ts';

export interface CloseStep {
  readonly name: string;
  readonly close: () => unknown;
}

/**
 * What calls others closes before them: first all that starts new work, then the work itself, then
 * the connections it ran on, and last what everything writes to.
 */
export const SHUTDOWN_ORDER: readonly string[] = [
  'power events',
  'catalog',
  'sign-in',
  'chat events',
  'remote projects',
  'remote project files',
  'sandbox image',
  'scheduler',
  'remote task notes',
  'agent events',
  'calls',
  'transcription',
  'updates',
  'remote control',
  'terminals',
  'account servers',
  'remote runs',
  'balance',
  'preview servers',
  'agent',
  'agent browser',
  'remote client subscriptions',
  'remote terminal subscriptions',
  'remote connections',
  'git worker',
  'connectors',
  'server connectors',
  'sandbox',
  'host services',
  'store',
  'log',
];

export function shutdownSequence(registered: readonly CloseStep[]): readonly CloseStep[] {
  for (const { name } of registered) {
    if (!SHUTDOWN_ORDER.includes(name)) {
      throw new Error(`shutdown step without a place in the order: ${name}`);
    }
  }
  return registered.toSorted(
    (a, b) => SHUTDOWN_ORDER.indexOf(a.name) - SHUTDOWN_ORDER.indexOf(b.name),
  );
}

/** One after another; a step that fails is logged and never keeps the others from closing. */
export async function runCloseSteps(steps: readonly CloseStep[]): Promise<void> {
  for (const { name, close } of steps) {
    try {
      await close();
    } catch (error) {
      log(`shutdown: ${name} failed: ${messageOf(error)}`);
    }
  }
}

/** Owns the services of one core: each hands in its close step when it is built. */
export class Lifetime {
  readonly #steps: CloseStep[] = [];
  readonly #closeOnce = singleFlight(() => runCloseSteps(shutdownSequence(this.#steps)));
  #isClosing = false;

  /** Whether the application has begun to close: nothing new starts any more. */
  readonly closing = (): boolean => this.#isClosing;

  /** A step without a place in the order fails here, at the start, and not at the end. */
  add(...steps: readonly CloseStep[]): void {
    this.#steps.push(...steps);
    shutdownSequence(steps);
  }

  /** Runs the steps once, in their order; every call waits for that one run. */
  close(): Promise<void> {
    this.#isClosing = true;
    return this.#closeOnce();
  }

  /** After a start that failed: closes what was built, the last first. */
  abandon(): Promise<void> {
    this.#isClosing = true;
    return runCloseSteps(this.#steps.toReversed());
  }
}
