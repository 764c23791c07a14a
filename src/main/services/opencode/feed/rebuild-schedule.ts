/** Of the main process's time, what feeds may take while agents write: one part in four. */
const REST_PER_WORK = 3;
const LONGEST_REST_MS = 1000;

/**
 * Collects what changes in the sessions and has it rebuilt once for each burst. Long turns on a slow
 * disk are rebuilt less often, so that the application stays quick whatever the agents do.
 */
export class RebuildSchedule {
  readonly #rebuild: (sessionId: string) => void;
  /** The changed messages of each session, in the order in which they changed. */
  readonly #changed = new Map<string, Set<string>>();
  #timer: NodeJS.Timeout | undefined;
  #restingUntil = 0;

  /** `rebuild` takes what has changed in the session. */
  constructor(rebuild: (sessionId: string) => void) {
    this.#rebuild = rebuild;
  }

  add(sessionId: string, messageId: string): void {
    const changed = this.#changed.get(sessionId);
    if (changed) changed.add(messageId);
    else this.#changed.set(sessionId, new Set([messageId]));
    this.#start();
  }

  take(sessionId: string): readonly string[] {
    const changed = this.#changed.get(sessionId) ?? [];
    this.#changed.delete(sessionId);
    return [...changed];
  }

  /** The message, or everything in the session, has just been rebuilt. */
  drop(sessionId: string, messageId?: string): void {
    if (messageId === undefined) this.#changed.delete(sessionId);
    else this.#changed.get(sessionId)?.delete(messageId);
  }

  clear(): void {
    this.#changed.clear();
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #start(): void {
    const rest = Math.max(0, this.#restingUntil - performance.now());
    this.#timer ??= setTimeout(() => this.#run(), rest);
  }

  /** One session at a time, with room for other work between them. */
  #run(): void {
    this.#timer = undefined;
    const [sessionId] = this.#changed.keys();
    if (sessionId === undefined) return;
    const begun = performance.now();
    try {
      this.#rebuild(sessionId);
    } finally {
      const ended = performance.now();
      this.#restingUntil = ended + Math.min((ended - begun) * REST_PER_WORK, LONGEST_REST_MS);
      this.#changed.delete(sessionId);
      if (this.#changed.size > 0) this.#start();
    }
  }
}
