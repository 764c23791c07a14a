/** Plays the sound of a call. Both sides of it are heard on every speaker. */

export interface PlayerState {
  readonly playing: boolean;
  readonly rate: number;
  /** Seconds: until the sound has told its own, those that its call has. */
  readonly duration: number;
  /** Goes up with every seek. */
  readonly seq: number;
}

type TimeListener = (seconds: number) => void;

const PLAYBACK_RATES: readonly number[] = [1, 1.5, 2];
/** Whoever presses "play" so near the end wants to hear it from the beginning. */
const END_TOLERANCE = 0.05;

export class AudioPlayer {
  #url: string;
  readonly #audio = new Audio();
  readonly #timeListeners = new Set<TimeListener>();
  readonly #stateListeners = new Set<() => void>();
  #state: PlayerState;
  #mix: AudioContext | null | undefined;
  #frame = 0;
  #disposed = false;

  constructor(url: string, fallbackDuration: number) {
    this.#url = url;
    this.#state = { playing: false, rate: 1, duration: fallbackDuration, seq: 0 };
    const audio = this.#audio;
    audio.preload = 'auto';
    // Sound from elsewhere is silent in a mix, unless its server allows this page to read it.
    audio.crossOrigin = 'anonymous';
    audio.addEventListener('loadedmetadata', this.#onMetadata);
    audio.addEventListener('ended', this.#onStopped);
    audio.addEventListener('pause', this.#onStopped);
    audio.src = url;
  }

  /** The same sound lies elsewhere now: it goes on where it was. */
  moveTo(url: string): void {
    if (url === this.#url) return;
    this.#url = url;
    const { time } = this;
    this.#audio.src = url;
    this.#audio.currentTime = time;
    if (this.#state.playing) void this.#audio.play().catch(() => this.#onStopped());
  }

  /** The same object until something changes. */
  readonly state = (): PlayerState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#stateListeners.add(listener);
    return () => this.#stateListeners.delete(listener);
  };

  get time(): number {
    return this.#audio.currentTime;
  }

  /** Told with every picture of the screen while it plays, and after every seek. */
  onTime(listener: TimeListener): () => void {
    this.#timeListeners.add(listener);
    return () => this.#timeListeners.delete(listener);
  }

  async play(): Promise<void> {
    if (this.#disposed) return;
    this.#mix ??= this.#connectMix();
    if (this.time >= this.#state.duration - END_TOLERANCE) this.#audio.currentTime = 0;
    this.#mix?.resume().catch(() => {});
    try {
      await this.#audio.play();
    } catch {
      return;
    }
    // It may have been paused before it could begin.
    if (this.#disposed || this.#audio.paused) return;
    this.#change({ playing: true });
    cancelAnimationFrame(this.#frame);
    this.#follow();
  }

  pause(): void {
    this.#audio.pause();
  }

  toggle(): void {
    if (this.#state.playing) this.pause();
    else void this.play();
  }

  seek(seconds: number): void {
    const time = Math.min(Math.max(seconds, 0), this.#state.duration);
    this.#audio.currentTime = time;
    this.#change({ seq: this.#state.seq + 1 });
    this.#tellTime(time);
  }

  skip(seconds: number): void {
    this.seek(this.time + seconds);
  }

  playFrom(seconds: number): void {
    this.seek(seconds);
    if (!this.#state.playing) void this.play();
  }

  nextRate(): void {
    const index = PLAYBACK_RATES.indexOf(this.#state.rate);
    const rate = PLAYBACK_RATES[index + 1] ?? 1;
    this.#audio.playbackRate = rate;
    this.#audio.defaultPlaybackRate = rate;
    this.#change({ rate });
  }

  dispose(): void {
    this.#disposed = true;
    cancelAnimationFrame(this.#frame);
    this.#timeListeners.clear();
    this.#stateListeners.clear();
    const audio = this.#audio;
    audio.removeEventListener('loadedmetadata', this.#onMetadata);
    audio.removeEventListener('ended', this.#onStopped);
    audio.removeEventListener('pause', this.#onStopped);
    audio.pause();
    audio.removeAttribute('src');
    // Only this lets go of what was loaded.
    audio.load();
    this.#mix?.close().catch(() => {});
  }

  /** A recording has the user on one side and all others on the other. */
  #connectMix(): AudioContext | null {
    try {
      const context = new AudioContext();
      const mono = new GainNode(context, {
        channelCount: 1,
        channelCountMode: 'explicit',
        channelInterpretation: 'speakers',
      });
      context.createMediaElementSource(this.#audio).connect(mono).connect(context.destination);
      return context;
    } catch {
      return null;
    }
  }

  readonly #onMetadata = (): void => {
    const { duration } = this.#audio;
    if (Number.isFinite(duration) && duration > 0) this.#change({ duration });
  };

  readonly #onStopped = (): void => {
    cancelAnimationFrame(this.#frame);
    if (this.#state.playing) this.#change({ playing: false });
    this.#tellTime(this.time);
  };

  readonly #follow = (): void => {
    if (this.#disposed || !this.#state.playing) return;
    this.#tellTime(this.time);
    this.#frame = requestAnimationFrame(this.#follow);
  };

  #tellTime(seconds: number): void {
    for (const listener of this.#timeListeners) listener(seconds);
  }

  #change(change: Partial<PlayerState>): void {
    this.#state = { ...this.#state, ...change };
    for (const listener of this.#stateListeners) listener();
  }
}
