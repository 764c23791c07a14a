/**
 * Paces the channel frames of one link. They leave in their order and none is ever left out, because
 * each carries the next number of its channel: where one too many comes, the link has to end.
 */

const FRAME_INTERVAL_MS = 10;
/** Most credits saved up; each lets one frame go. */
const FRAME_BURST = 24;
/** In characters. */
const OUTBOX_BYTES_MAX = 48 * 1024 * 1024;
const OUTBOX_FRAMES_MAX = 4096;

export interface FrameLink {
  /** Gives false when the link broke, which also clears the outbox. */
  send(text: string): boolean;
  /** Whether the network takes frames more slowly than they come. */
  isClogged(): boolean;
}

export class FrameOutbox {
  readonly #link: FrameLink;
  #frames: string[] = [];
  #size = 0;
  #credits = FRAME_BURST;
  #countedAt = 0;
  #timer: NodeJS.Timeout | undefined;
  /** What is to happen once all frames have left. */
  #waiting: (() => void)[] = [];
  #isActing = false;

  constructor(link: FrameLink) {
    this.#link = link;
  }

  /** The link is new. */
  open(): void {
    this.#credits = FRAME_BURST;
    this.#countedAt = performance.now();
  }

  hasRoomFor({ length }: string): boolean {
    return this.#frames.length < OUTBOX_FRAMES_MAX && this.#size + length <= OUTBOX_BYTES_MAX;
  }

  /** Gives false when the link broke. */
  add(text: string): boolean {
    this.#frames.push(text);
    this.#size += text.length;
    return this.#flush();
  }

  /** Acts once every frame has left, one after the other: each may send frames again. */
  whenClear(act: () => void): void {
    this.#waiting.push(act);
    this.release();
  }

  /** The link is gone, and its frames with it. Who waited for them acts at the next `release`. */
  clear(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#frames = [];
    this.#size = 0;
  }

  #flush(): boolean {
    const now = performance.now();
    const earned = (now - this.#countedAt) / FRAME_INTERVAL_MS;
    this.#credits = Math.min(FRAME_BURST, this.#credits + earned);
    this.#countedAt = now;
    while (this.#credits >= 1 && !this.#link.isClogged()) {
      const text = this.#frames.shift();
      if (text === undefined) break;
      this.#size -= text.length;
      this.#credits -= 1;
      if (!this.#link.send(text)) return false;
    }
    if (this.#frames.length > 0) {
      this.#timer ??= setTimeout(() => {
        this.#timer = undefined;
        this.#flush();
      }, FRAME_INTERVAL_MS).unref();
    }
    this.release();
    return true;
  }

  release(): void {
    if (this.#isActing) return;
    this.#isActing = true;
    try {
      while (this.#frames.length === 0) {
        const act = this.#waiting.shift();
        if (!act) break;
        act();
      }
    } finally {
      this.#isActing = false;
    }
  }
}
