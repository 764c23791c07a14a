/** Ends the running environment: what worked in it is told, what it could reach is closed to it. */
import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import { CANCEL_NOTES } from '../permissions/cancel-notes.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import { revocations } from './environment-tokens.ts';
import type { RunningEnvironment } from './running-environment.ts';

type StopEngine = () => Promise<void>;
type SessionEndings = Pick<
  AgentSessions,
  'cancelScheduledRebuilds' | 'expireSession' | 'flushRebuilds' | 'interruptChat'
>;

export class EnvironmentEnd {
  readonly #context: AgentContext;
  readonly #sessions: SessionEndings;
  readonly #approvals: Pick<AgentApprovals, 'cancelHostApprovals'>;
  /** They stay here until they could be stopped. */
  readonly #engines = new Set<StopEngine>();
  #underWay: Promise<void> | null = null;

  constructor(
    context: AgentContext,
    sessions: SessionEndings,
    approvals: Pick<AgentApprovals, 'cancelHostApprovals'>,
  ) {
    this.#context = context;
    this.#sessions = sessions;
    this.#approvals = approvals;
  }

  leaveBehind(stop: StopEngine): void {
    this.#engines.add(stop);
  }

  /** The chat to keep has caused the end and goes on afterwards. Joins an end that is under way. */
  stopCurrent(keep?: string): Promise<void> {
    this.#underWay ??= this.#stop(keep).finally(() => {
      this.#underWay = null;
    });
    return this.#underWay;
  }

  /** Every step is taken, whatever becomes of the others. */
  async #stop(keep: string | undefined): Promise<void> {
    const { env } = this.#context;
    const failures = [...(env ? failuresOf(this.#stepsFor(env, keep)) : [])];
    if (env) this.#engines.add(() => env.runtime.stop());
    for (const stop of this.#engines) {
      try {
        await stop();
        this.#engines.delete(stop);
      } catch (error) {
        failures.push(error);
      }
    }
    const [first, ...others] = failures;
    if (others.length > 0) {
      throw new AggregateError(failures, 'environment teardown failed', { cause: first });
    }
    if (first !== undefined) throw first;
  }

  #stepsFor(env: RunningEnvironment, keep: string | undefined): readonly (() => void)[] {
    const { options, sessions } = this.#context;
    const states = [...sessions.values()];
    const chats = [...new Set(states.map(state => state.chatId))];
    const failing = states
      .filter(({ parent, chatId }) => parent === null && chatId !== keep)
      .map(({ chatId }) => chatId)
      .filter(chatId => this.#context.isChatBusy(chatId));
    return [
      // The last words: only the environment can tell where the files are that they speak of.
      ...[...sessions.keys()].map(id => () => this.#sessions.flushRebuilds(id)),
      () => {
        this.#context.env = null;
      },
      () => env.eventsAbort.abort(),
      // One that is still to come would write over the interrupted feeds.
      () => this.#sessions.cancelScheduledRebuilds(),
      ...failing.map(chatId => () => this.#context.patchChat(chatId, { status: 'error' })),
      () => this.#approvals.cancelHostApprovals(null, CANCEL_NOTES.environmentStopped),
      ...states.map(state => () => this.#sessions.expireSession(state)),
      ...chats.map(chatId => () => this.#sessions.interruptChat(chatId, chatId === keep)),
      ...chats.map(chatId => () => this.#context.endNetworkTrouble(chatId)),
      () => options.onTeardown?.(),
      ...revocations(options, env),
    ];
  }
}

/** Takes every step, whatever becomes of the others, and gives what went wrong. */
export function failuresOf(steps: readonly (() => void)[]): readonly unknown[] {
  const failures: unknown[] = [];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      failures.push(error);
    }
  }
  return failures;
}
