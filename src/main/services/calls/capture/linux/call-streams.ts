/**
 * Finds what the other side of a call sounds like: every stream that its programs play, for as long as
 * the call lasts. Streams come and go with each tab, device and participant.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { SerialQueue } from '../../../../../shared/serial-queue.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { ancestorsOf } from './ancestors.ts';
import { soundStreams } from './listings.ts';

/** Several things change at once when somebody joins a call. */
const SETTLE_MS = 20;
/** For what nobody tells. */
const LOOK_AGAIN_MS = 1000;

export const EVERYTHING_PLAYED = '--device=@DEFAULT_MONITOR@';

export interface CallStreamsOptions {
  readonly pids: readonly number[];
  /** Ours: what this application plays is no part of a call. */
  readonly ownPid: number;
  /** What is to be listened to from now on, as `parec` knows it. */
  readonly changed: (sources: readonly string[]) => void;
  readonly log: (line: string) => void;
}

export class CallStreams {
  readonly #options: CallStreamsOptions;
  #programs: ReadonlySet<string> = new Set();
  /** Once the call was heard by itself, its silence is silence. */
  #wasHeard = false;
  #events: ChildProcess | null = null;
  #timer: NodeJS.Timeout | undefined;
  #dueAt = Number.POSITIVE_INFINITY;
  readonly #looks = new SerialQueue<'look'>();
  #isClosed = false;

  constructor(options: CallStreamsOptions) {
    this.#options = options;
  }

  async start(): Promise<void> {
    const { pids, log } = this.#options;
    const hearing = (await soundStreams('source-outputs')) ?? [];
    // Programs may play in another process than the one that listens.
    this.#programs = new Set(
      hearing.flatMap(({ pid, program }) => (program && pids.includes(pid) ? [program] : [])),
    );
    const events = spawn('pactl', ['subscribe'], {
      stdio: ['ignore', 'pipe', 'ignore'],
      env: { ...process.env, LC_ALL: 'C' },
    });
    this.#events = events;
    events.on('error', error => log(`pactl: ${messageOf(error)}`));
    createInterface(events.stdout).on('line', line => {
      if (line.includes(' on sink-input ')) this.#lookIn(SETTLE_MS);
    });
    await this.#looks.run('look', () => this.#look());
  }

  /** A stream that was listened to is gone. It may only have moved to another device. */
  lookAgain(): void {
    this.#lookIn(LOOK_AGAIN_MS);
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#timer);
    this.#events?.kill();
  }

  #lookIn(ms: number): void {
    const dueAt = performance.now() + ms;
    if (this.#isClosed || dueAt >= this.#dueAt) return;
    clearTimeout(this.#timer);
    this.#dueAt = dueAt;
    this.#timer = setTimeout(() => {
      this.#dueAt = Number.POSITIVE_INFINITY;
      void this.#looks.run('look', () => this.#look());
    }, ms);
  }

  async #look(): Promise<void> {
    const { ownPid, pids, changed } = this.#options;
    const playing = await soundStreams('sink-inputs');
    if (!playing) this.#lookIn(LOOK_AGAIN_MS);
    // A listing that failed says nothing of the streams that are being heard.
    if (!playing && this.#wasHeard) return;
    const sources: string[] = [];
    for (const { index, pid, program } of playing ?? []) {
      const isOfCall = pids.includes(pid) || (program !== null && this.#programs.has(program));
      if (!isOfCall || (await ancestorsOf(pid)).includes(ownPid)) continue;
      sources.push(`--monitor-stream=${index}`);
    }
    this.#wasHeard ||= sources.length > 0;
    if (!this.#isClosed) changed(this.#wasHeard ? sources : [EVERYTHING_PLAYED]);
  }
}
