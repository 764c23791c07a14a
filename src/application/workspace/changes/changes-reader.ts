/** Keeps the lists of changes of one task up to date while they are on the screen. */
import { Emitter } from '../../../shared/emitter.ts';
import {
  type ChangesMode,
  type ChangesSnapshot,
  nextSnapshot,
  type ReadChanges,
} from './changes-snapshot.ts';
import { changesRefreshDelay, type RefreshState } from './refresh-delay.ts';

interface ModeState extends RefreshState {
  /** Somebody asked while a reading was under way. */
  readonly again: boolean;
  readonly snapshot: ChangesSnapshot | null;
}

const UNREAD: ModeState = { at: 0, feed: undefined, busy: false, again: false, snapshot: null };

export class ChangesReader {
  readonly #read: (mode: ChangesMode) => Promise<ReadChanges>;
  /** The messages of the chat: another list tells that the agent has gone on. */
  readonly #feed: () => unknown;
  readonly #states: Record<ChangesMode, ModeState> = { git: UNREAD, task: UNREAD };
  readonly #changes = new Emitter<void>();
  #active = false;

  constructor(read: (mode: ChangesMode) => Promise<ReadChanges>, feed: () => unknown) {
    this.#read = read;
    this.#feed = feed;
  }

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** Null until the first reading has ended. */
  snapshot(mode: ChangesMode): ChangesSnapshot | null {
    return this.#states[mode].snapshot;
  }

  /** While nobody looks nothing is read, and what was being read is dropped. */
  setActive(active: boolean): void {
    this.#active = active;
  }

  /** In how many milliseconds the list should be read; null when there is no need to. */
  refreshDelay(mode: ChangesMode, needsFresh: boolean): number | null {
    return changesRefreshDelay(this.#states[mode], this.#feed(), Date.now(), needsFresh);
  }

  async refresh(mode: ChangesMode): Promise<void> {
    if (!this.#active) return this.#set(mode, { at: 0 });
    if (this.#states[mode].busy) return this.#set(mode, { again: true });
    this.#set(mode, { busy: true, at: Date.now(), feed: this.#feed() });
    try {
      const read = await this.#read(mode);
      if (!this.#active) return;
      const snapshot = nextSnapshot(this.snapshot(mode), read);
      this.#set(mode, { snapshot, at: Date.now() });
    } finally {
      const { again } = this.#states[mode];
      this.#set(mode, { busy: false, again: false, ...(this.#active ? {} : { at: 0 }) });
      this.#changes.emit();
      if (again && this.#active) void this.refresh(mode);
    }
  }

  #set(mode: ChangesMode, change: Partial<ModeState>): void {
    this.#states[mode] = { ...this.#states[mode], ...change };
  }
}
