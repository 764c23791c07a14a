/** Each run of a job is a chat here, named after its job and kept up to date while the run goes on. */
import type { ChatRecord } from '../../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../../domain/chats/chat-rules.ts';
import { remoteJobRunSettings } from '../../../../../domain/servers/job-run-settings.ts';
import type { RemoteConnectionInfo } from '../../../../../domain/servers/remote-connections.ts';
import type { RemoteJobRun, RemoteJobView } from '../../../../../domain/servers/server-jobs.ts';
import { serverTaskSettings } from '../../../../../domain/servers/server-tasks.ts';
import { executionTargetOf, type TaskSettings } from '../../../../../domain/tasks/task-settings.ts';
import { isRecord } from '../../../../../shared/unknown-values.ts';
import type { RemoteAgentService } from '../../../server-chats/remote-agent-service.ts';
import type { Store } from '../../../store/store.ts';
import type { RemoteJobsService } from '../remote-jobs-service.ts';
import type { IsCurrent } from './look.ts';

const SEEN_KEY = 'remoteRunDiscoverySeen';
const SEEN_MAX = 1024;
const RUN_KEY_MAX = 512;
const STATE_MAX = 100;
const RUNS_PER_LOOK = 32;
const ENDED_SINCE_MS = 24 * 3_600_000;
const ENDED: readonly RemoteJobRun['state'][] = ['done', 'error', 'skipped'];

export interface JobRunServices {
  readonly store: Pick<Store, 'getSetting' | 'setSetting'>;
  readonly jobs: Pick<RemoteJobsService, 'list' | 'runs'>;
  readonly agent: Pick<RemoteAgentService, 'attachSession' | 'messages' | 'sessions'>;
}

interface ShownRun {
  readonly key: string;
  readonly run: RemoteJobRun;
  readonly job: RemoteJobView;
  readonly sessionId: string;
  readonly settings: TaskSettings;
}

export class JobRunChats {
  readonly #services: JobRunServices;
  /** The state in which each run was last dealt with, the oldest first. */
  readonly #seen: Map<string, string>;
  /** Where the next look at each server goes on, for runs that wait for the user and for others. */
  readonly #places = new Map<string, { readonly awaiting: number; readonly other: number }>();

  constructor(services: JobRunServices) {
    this.#services = services;
    this.#seen = readSeen(services.store);
  }

  readonly look = async (server: RemoteConnectionInfo, isCurrent: IsCurrent): Promise<void> => {
    const { jobs, agent } = this.#services;
    const [listed, runs] = await Promise.all([jobs.list(server.id), jobs.runs(server.id)]);
    if (!isCurrent()) return;
    const shown = shownRuns(server, listed, runs);
    for (const run of shown) {
      const chat = this.#chatOf(run);
      if (chat) agent.sessions.nameRun(chat.id, run.job.name);
    }
    let hasNews = false;
    for (const run of this.#next(server.id, shown)) {
      if (!isCurrent()) break;
      try {
        if (await this.#show(run, isCurrent)) hasNews = true;
      } catch {
        // It is tried again at the next look.
      }
    }
    if (hasNews) this.#services.store.setSetting(SEEN_KEY, Object.fromEntries(this.#seen));
  };

  /** Answers whether the run has a new state. */
  async #show(shown: ShownRun, isCurrent: IsCurrent): Promise<boolean> {
    const { agent } = this.#services;
    const { key, run, job, sessionId, settings } = shown;
    const chat = this.#chatOf(shown);
    if (chat && !isListed(chat)) return false;
    if (chat) await agent.messages(chat.id, false);
    else {
      const attachment = { observe: false, current: isCurrent, title: job.name };
      await agent.attachSession(settings, sessionId, attachment);
    }
    if (!isCurrent() || this.#seen.get(key) === run.state) return false;
    this.#seen.delete(key);
    this.#seen.set(key, run.state);
    const [oldest] = this.#seen.keys();
    if (this.#seen.size > SEEN_MAX && oldest !== undefined) this.#seen.delete(oldest);
    return true;
  }

  /** In turn, so that none is left out for ever; those that wait for the user come first. */
  #next(connectionId: string, shown: readonly ShownRun[]): readonly ShownRun[] {
    const since = Date.now() - ENDED_SINCE_MS;
    const eligible = shown.filter(
      ({ key, run }) =>
        !ENDED.includes(run.state) || (this.#seen.get(key) !== run.state && run.dueAt >= since),
    );
    const awaiting = eligible.filter(({ run }) => run.state === 'awaiting');
    const others = eligible.filter(({ run }) => run.state !== 'awaiting');
    const places = this.#places.get(connectionId) ?? { awaiting: 0, other: 0 };
    const room = others.length > 0 ? RUNS_PER_LOOK - 1 : RUNS_PER_LOOK;
    const first = turn(awaiting, places.awaiting, room);
    const then = turn(others, places.other, RUNS_PER_LOOK - first.taken.length);
    this.#places.set(connectionId, { awaiting: first.next, other: then.next });
    return [...first.taken, ...then.taken];
  }

  #chatOf({ settings, sessionId }: ShownRun): ChatRecord | null {
    const target = executionTargetOf(settings);
    if (target.kind !== 'remote') return null;
    const { connectionId, directory, environmentId = null } = target;
    const place = { connectionId, directory, environmentId, sessionId };
    return this.#services.agent.sessions.attached(place);
  }
}

/** Those that can be chats, the newest first. */
function shownRuns(
  server: RemoteConnectionInfo,
  jobs: readonly RemoteJobView[],
  runs: readonly RemoteJobRun[],
): readonly ShownRun[] {
  const { id, kind } = server;
  const owners = new Map(
    jobs.filter(({ ownership }) => ownership !== 'revoked').map(job => [job.id, job]),
  );
  const shown = new Map<string, ShownRun>();
  for (const run of runs.toSorted((a, b) => b.dueAt - a.dueAt)) {
    const job = owners.get(run.jobId);
    const settings = job && remoteJobRunSettings(id, kind, job, run);
    if (!settings || run.sessionId === null) continue;
    const key = JSON.stringify([id, run.jobId, run.id]);
    if (shown.has(key)) continue;
    const own = serverTaskSettings(settings, server);
    shown.set(key, { key, run, job, sessionId: run.sessionId, settings: own });
  }
  return [...shown.values()];
}

function turn<Item>(items: readonly Item[], place: number, count: number) {
  const start = items.length > 0 ? place % items.length : 0;
  const taken = [...items.slice(start), ...items.slice(0, start)].slice(0, count);
  return { taken, next: items.length > 0 ? (start + taken.length) % items.length : 0 };
}

function readSeen(store: JobRunServices['store']): Map<string, string> {
  const stored = store.getSetting(SEEN_KEY, {});
  const entries = isRecord(stored) ? Object.entries(stored).slice(-SEEN_MAX) : [];
  return new Map(
    entries.flatMap(([key, state]) => {
      const isReadable = typeof state === 'string' && state.length < STATE_MAX;
      return isReadable && key.length < RUN_KEY_MAX ? [[key, state] as const] : [];
    }),
  );
}
