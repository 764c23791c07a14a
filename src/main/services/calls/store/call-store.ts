/**
 * Every call of this computer, in memory and on disk. A change never touches the record that others
 * hold: it makes a new one, written before anybody hears of it.
 */
import { join } from 'node:path';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { type CallSummary, summaryOf } from '../../../../domain/calls/call-summary.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type {
  SectionState,
  TranscriptionEvent,
} from '../../../../domain/calls/transcription-state.ts';
import { writeFileAtomicSync } from '../../../../shared/node/atomic-write.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { AUDIO_FILE, CallFolders } from './call-folders.ts';
import { NO_REMOTE_JOB, type RemoteJob } from './remote-job.ts';
import { readCallNow, restoreCalls, writeCall } from './restore-calls.ts';
import { readState } from './section-state.ts';
import { transcriptOnDisk } from './transcript-on-disk.ts';

export interface CallStoreOptions {
  /** Holds `state.json` and the folders of the calls. */
  readonly dir: string;
  readonly emit: (event: TranscriptionEvent) => void;
  readonly log: (line: string) => void;
  /** Milliseconds since the epoch. */
  readonly now: () => number;
}

/** Whoever changes a call doesn't say when. */
export type CallPatch = Partial<Omit<CallRecord, 'id' | 'updatedAt'>>;

export class CallStore {
  readonly #options: CallStoreOptions;
  readonly #folders: CallFolders;
  readonly #calls = new Map<string, CallRecord>();
  readonly #rows = new WeakMap<CallRecord, CallSummary>();
  readonly #removing = new Set<string>();
  readonly #jobs = new Map<string, RemoteJob>();
  #state: SectionState;

  private constructor(options: CallStoreOptions, folders: CallFolders, state: SectionState) {
    this.#options = options;
    this.#folders = folders;
    this.#state = state;
  }

  static async open(options: CallStoreOptions): Promise<CallStore> {
    const folders = new CallFolders(join(options.dir, 'calls'), options.log);
    const state = await readState(join(options.dir, 'state.json'), options.log);
    const store = new CallStore(options, folders, state);
    for await (const { call, job } of restoreCalls(folders, options.log)) {
      const { id } = call;
      const kept = transcriptOnDisk(call, () => readCallNow(folders, id));
      // Made while the transcript is at hand.
      store.#rows.set(kept, summaryOf(call));
      store.#calls.set(id, kept);
      if (job) store.#jobs.set(id, job);
    }
    return store;
  }

  get state(): SectionState {
    return this.#state;
  }

  save(change: Partial<SectionState>): void {
    const state = { ...this.#state, ...change };
    saving(() =>
      writeFileAtomicSync(join(this.#options.dir, 'state.json'), JSON.stringify(state), {
        syncDirectory: false,
      }),
    );
    this.#state = state;
  }

  get(id: string): CallRecord | undefined {
    return this.#calls.get(id);
  }

  has(id: string): boolean {
    return this.#calls.has(id);
  }

  all(): readonly CallRecord[] {
    return [...this.#calls.values()];
  }

  known(id: string): CallRecord {
    return this.#calls.get(id) ?? refuse('unknown-call');
  }

  /** The newest first. `hidden`: a call that nobody is to see yet. */
  summaries(hidden: string | null = null): readonly CallSummary[] {
    return this.all()
      .filter(call => call.id !== hidden)
      .sort((a, b) => b.startedAt - a.startedAt)
      .map(call => this.#rowOf(call));
  }

  callDir(id: string): string {
    return this.#folders.pathOf(id);
  }

  /** Makes the folder of a new call. */
  createDir(id: string): string {
    return this.#folders.create(id);
  }

  audioFile(id: string): string {
    return this.#folders.fileOf(id, AUDIO_FILE);
  }

  /** Takes a new call in, once it is on disk. Its folder exists. */
  put(call: CallRecord, announce = true): void {
    this.#write(call);
    this.#calls.set(call.id, call);
    if (announce) this.announce(call.id);
  }

  announce(id: string): void {
    const call = this.#calls.get(id);
    if (call) this.#options.emit({ type: 'call', call: this.#rowOf(call) });
  }

  /**
   * For the work on a call, which goes on even if the disk fails: a later write carries the change.
   * Without `persist` it is one that needn't outlive the application.
   */
  update(id: string, patch: CallPatch, persist = true): void {
    const call = this.#calls.get(id);
    if (!call || this.#removing.has(id)) return;
    try {
      const changed = this.#changed(call, patch);
      this.#calls.set(id, changed);
      if (persist) this.#write(changed);
    } catch (error) {
      this.#options.log(`transcription: save call ${id}: ${messageOf(error)}`);
    }
    this.announce(id);
  }

  /** For what the user changes: it is on disk before anybody is told that it is done. */
  edit(id: string, patch: CallPatch): void {
    const call = this.known(id);
    if (this.#removing.has(id)) refuse('call-busy');
    saving(() => {
      const changed = this.#changed(call, patch);
      this.#write(changed);
      this.#calls.set(id, changed);
    });
    this.announce(id);
  }

  /** What a transcription service does for the call. */
  remoteJob(id: string): RemoteJob {
    return this.#jobs.get(id) ?? NO_REMOTE_JOB;
  }

  /** Without `persist` the next write of the call carries it. */
  setRemoteJob(id: string, job: RemoteJob, persist = true): void {
    this.#jobs.set(id, job);
    if (persist) this.update(id, {});
  }

  isRemoving(id: string): boolean {
    return this.#removing.has(id);
  }

  /** Nothing is written to the call from now on. `stop` ends what is at work on it. */
  async remove(id: string, stop: () => unknown): Promise<void> {
    this.#removing.add(id);
    try {
      await stop();
      await this.deleteDir(id);
      this.forget(id);
    } finally {
      this.#removing.delete(id);
    }
  }

  /** Leaves the folder of the call where it is. */
  forget(id: string): void {
    this.#calls.delete(id);
    this.#jobs.delete(id);
  }

  /** Deletes the call's folder, at the next start if it is still busy. */
  deleteDir(id: string): Promise<void> {
    return this.#folders.remove(id);
  }

  /** The same at once; what goes wrong is only logged. */
  deleteDirSync(id: string): void {
    this.#folders.removeNow(id);
  }

  #write(call: CallRecord): void {
    writeCall(this.#folders, call, this.#jobs.get(call.id));
  }

  /** Fails where the rest of the call can't be read. */
  #changed(call: CallRecord, patch: CallPatch): CallRecord {
    return { ...call, ...patch, updatedAt: this.#options.now() };
  }

  #rowOf(call: CallRecord): CallSummary {
    const known = this.#rows.get(call);
    if (known) return known;
    const row = summaryOf(call);
    this.#rows.set(call, row);
    return row;
  }
}

function saving(write: () => void): void {
  try {
    write();
  } catch (cause) {
    throw new Error('call-save-failed' satisfies TranscriptionError, { cause });
  }
}

function refuse(reason: TranscriptionError): never {
  throw new Error(reason);
}
