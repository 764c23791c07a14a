/** Finds what happened in the engine while its event stream was down. */
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { listRuntimeRequests, UNTOLD } from '../../opencode/runtime/runtime-requests.ts';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { isSessionAtWork } from '../sessions/engine-session.ts';
import type { EngineEvent, EventPumpServices } from './agent-events.ts';

/** By then the stream has brought what the engine had to tell. */
const LOOK_AGAIN_MS = 1000;

export class EventRecovery {
  readonly #env: RunningEnvironment;
  readonly #services: EventPumpServices;
  /** Directories that are looked at until the engine tells what it waits for there. */
  readonly #untold = new Set<string>();
  /** How many requests for leave the stream has brought. */
  #asked = 0;

  constructor(env: RunningEnvironment, services: EventPumpServices) {
    this.#env = env;
    this.#services = services;
  }

  /** To be told of all that the stream brings. */
  heard({ type }: EngineEvent): void {
    if (type === 'permission.asked') this.#asked += 1;
  }

  /** Runs beside the new stream: a request that both bring is shown once. */
  async recoverMissed(): Promise<void> {
    const directories = new Set(this.#env.dirs.values());
    for (const directory of directories) await this.#recoverRequests('question', directory);
    for (const directory of directories) {
      const isTold = await this.#recoverRequests('permission', directory);
      if (!isTold) void this.#services.context.quiet('missed requests', this.#follow(directory));
    }
    for (const chatId of this.#services.context.chatToSession.keys()) {
      await recoverTurn(this.#env, this.#services, chatId);
    }
  }

  /** False: the engine is unable to tell of them. */
  async #recoverRequests(kind: 'question' | 'permission', directory: string): Promise<boolean> {
    const { context, events } = this.#services;
    if (!context.isCurrent(this.#env)) return true;
    const requests = await context.quiet(
      `recovering ${kind}s`,
      listRuntimeRequests(this.#env.runtime, kind, directory, ENGINE_REQUEST_TIMEOUT_MS),
    );
    if (!context.isCurrent(this.#env) || !Array.isArray(requests)) return requests !== UNTOLD;
    for (const properties of requests) {
      try {
        events.handle({ type: `${kind}.asked`, properties });
      } catch (error) {
        const reason = messageOf(error);
        context.options.log(`recovery skipped a malformed pending ${kind}: ${reason}`);
      }
    }
    return true;
  }

  /**
   * One request can keep the engine from telling of any in its directory. As long as we know of an
   * open one there, its answer may mend that; else the one to blame was missed, and nobody can ever
   * answer it.
   */
  async #follow(directory: string): Promise<void> {
    if (this.#untold.has(directory)) return;
    this.#untold.add(directory);
    const { signal } = this.#env.eventsAbort;
    try {
      for (;;) {
        const open = this.#openRequests(directory);
        const asked = this.#asked;
        if (await this.#recoverRequests('permission', directory)) return;
        do await wait(LOOK_AGAIN_MS, undefined, { signal, ref: false });
        while (open !== '' && open === this.#openRequests(directory));
        const isNewer = asked !== this.#asked || this.#openRequests(directory) !== '';
        if (open === '' && !isNewer) break;
      }
      await this.#endUnanswerable(directory);
    } finally {
      this.#untold.delete(directory);
    }
  }

  /** The ids of those that we know of. */
  #openRequests(directory: string): string {
    return [...this.#services.context.sessions.values()]
      .filter(({ chatId }) => this.#env.dirs.get(chatId) === directory)
      .flatMap(({ pending }) => [...pending.keys()])
      .join();
  }

  /** The engine begins anew in the directory. Whoever worked there hears that the turn has failed. */
  async #endUnanswerable(directory: string): Promise<void> {
    const { context, sessions } = this.#services;
    const { runtime, dirs, mcpByDirectory } = this.#env;
    context.options.log(`a request for leave was missed and can't be found again in ${directory}`);
    for (const [chatId, place] of dirs) if (place === directory) sessions.failTurn(chatId);
    await runtime.client.instance.dispose({ directory }, { throwOnError: true });
    mcpByDirectory.delete(directory);
  }
}

/** Reads what the chat's agent did meanwhile. A turn that ended unseen would keep its chat busy forever. */
async function recoverTurn(
  env: RunningEnvironment,
  { context, sessions, events }: EventPumpServices,
  chatId: string,
): Promise<void> {
  const session = context.sessionOf(chatId);
  const directory = env.dirs.get(chatId);
  if (!session || directory === undefined || !isFollowed()) return;
  const { sid, state } = session;
  // Whatever it awaited may have begun unseen.
  state.awaitsTurn = false;
  await context.quiet(`recovery reload of ${chatId}`, sessions.reloadSession(chatId, sid));
  if (!isFollowed()) return;
  const isAtWork = await context.quiet(
    `session status of ${chatId}`,
    isSessionAtWork({ env, sessionID: sid, directory }),
  );
  if (isAtWork !== false || !isFollowed() || context.sessions.get(sid) !== state) return;
  events.handle({ type: 'session.idle', properties: { sessionID: sid } });

  /**
   * Also when the chat was stopped and its turn has not been seen to end. One whose message is still on
   * its way into the engine has no turn there yet.
   */
  function isFollowed(): boolean {
    const isAtWork = context.isChatBusy(chatId) || context.sessionOf(chatId)?.state.busy === true;
    return context.isCurrent(env) && isAtWork && !context.sending.has(chatId);
  }
}
