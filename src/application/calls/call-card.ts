/** The call that is open: read, kept as it is by now, and changed. */
import {
  type CallDigestState,
  type DigestChoice,
  digestPick,
  shownDigest,
} from '../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../domain/calls/call-record.ts';
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import { renameSpeaker } from '../../domain/calls/speakers.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { CallFailures, OnFailure } from './call-failures.ts';
import type { ReadFailure } from './calls-state.ts';

export interface CallCardDeps extends Pick<ControllerDeps, 'store' | 'ports' | 'patchUi'> {
  readonly failures: CallFailures;
}

interface CachedAddress {
  readonly id: string;
  readonly url: Promise<string | null>;
}

export class CallCard {
  readonly #core: CallCardDeps;
  /** Only the answer of the newest reading counts. */
  #reading = 0;
  #readingSummary = 0;
  #audio: CachedAddress | undefined;
  #disposed = false;

  constructor(core: CallCardDeps) {
    this.#core = core;
  }

  open(id: string): void {
    const { store, patchUi } = this.#core;
    if (this.#audio?.id !== id) this.#audio = undefined;
    this.#readingSummary += 1;
    store.patch(({ transcriptionCall }) => ({
      transcriptionCall: transcriptionCall?.id === id ? transcriptionCall : null,
      transcriptionCallError: null,
    }));
    patchUi({ view: 'transcription', projectPath: null, transcriptionCallId: id });
    void this.#read(id);
  }

  close(): void {
    this.#audio = undefined;
    this.#readingSummary += 1;
    this.#core.patchUi({ transcriptionCallId: null });
  }

  async retryRead(id: string): Promise<void> {
    const { transcriptionCallError: error } = this.#core.store.get();
    if (this.#isOpen(id) && error?.id === id && error.kind === 'retry') await this.#read(id);
  }

  /** The call's row was told anew. */
  callChanged(row: CallSummary): void {
    const held = this.latestCall(row.id);
    if (!held || !this.#isOpen(row.id)) return;
    if (held.status !== 'ready' && row.status === 'ready') {
      void this.#read(row.id);
      return;
    }
    this.#patchCall(row.id, call => withRow(call, row));
    if (row.status === 'ready') void this.#readSummary(row.id);
  }

  removed(id: string): void {
    if (this.#audio?.id === id) this.#audio = undefined;
    this.#core.store.patch(state => ({
      transcription: changedRows(state, calls => calls.filter(call => call.id !== id)),
      transcriptionCall: state.transcriptionCall?.id === id ? null : state.transcriptionCall,
      transcriptionLive: state.transcriptionLive?.callId === id ? null : state.transcriptionLive,
    }));
    if (this.#isOpen(id)) this.#core.patchUi({ transcriptionCallId: null });
  }

  /** The new title shows at once, in the list and on the call's page. */
  async renameCall(id: string, title: string, onFailure?: OnFailure): Promise<boolean> {
    const { store, ports, failures } = this.#core;
    const name = title.trim();
    if (name === '') return false;
    const renamed = store.projectOn(
      ({ transcriptionCall, transcription }) => ({ transcriptionCall, transcription }),
      state => withTitle(state, id, name),
      (a, b) => a.transcriptionCall === b.transcriptionCall && a.transcription === b.transcription,
    );
    const saved = await failures.succeeded(ports.transcription.rename(id, name), onFailure);
    if (saved) renamed.commit();
    else renamed.rollback();
    return saved;
  }

  /** The phrase changes once it is saved: its words get their times there. */
  async updateSegment(
    id: string,
    segmentId: string,
    text: string,
    onFailure?: OnFailure,
  ): Promise<boolean> {
    const { ports, failures } = this.#core;
    const saving = ports.transcription.updateSegment(id, segmentId, text);
    const saved = await failures.guarded(saving, null, onFailure);
    if (!saved) return false;
    this.#patchCall(id, call => ({
      ...call,
      segments: call.segments.map(segment => (segment.id === segmentId ? saved : segment)),
    }));
    return true;
  }

  async renameSpeaker(
    id: string,
    speakerId: string,
    name: string,
    onFailure?: OnFailure,
  ): Promise<boolean> {
    const { ports, failures } = this.#core;
    const given = name.trim();
    const nameNow = () =>
      this.latestCall(id)?.speakers.find(speaker => speaker.id === speakerId)?.name ?? null;
    const show = (shown: string) =>
      this.#patchCall(id, call => ({
        ...call,
        speakers: renameSpeaker(call.speakers, speakerId, shown),
      }));
    const before = nameNow();
    show(given);
    const expected = nameNow();
    const renaming = ports.transcription.renameSpeaker(id, speakerId, given);
    const saved = await failures.succeeded(renaming, onFailure);
    // The user may have given yet another name meanwhile.
    if (!saved && nameNow() === expected) show(before ?? '');
    return saved;
  }

  async archiveCall(id: string, archived: boolean): Promise<boolean> {
    const { store, ports, failures } = this.#core;
    const row = store.get().transcription?.calls.find(call => call.id === id);
    if (!row) return false;
    this.#showArchived(id, archived);
    const saved = await failures.succeeded(ports.transcription.archive(id, archived));
    if (!saved) this.#showArchived(id, row.archived === true);
    else if (archived && this.#isOpen(id)) this.close();
    return saved;
  }

  async removeCall(
    id: string,
    onFailure: OnFailure = this.#core.failures.report,
  ): Promise<boolean> {
    const { ports, failures } = this.#core;
    const removed = await failures.succeeded(ports.transcription.remove(id), error => {
      if (!this.#disposed) onFailure(error);
    });
    if (removed) this.removed(id);
    return removed;
  }

  async summarize(id: string, choice?: DigestChoice): Promise<void> {
    const { ports, failures } = this.#core;
    const held = this.latestCall(id);
    if (held?.digest?.status === 'generating') return;
    const expected = held?.status === 'ready' ? digestUnderWay(held.digest, choice) : undefined;
    if (expected) this.#patchCall(id, call => ({ ...call, digest: expected }));
    const started = await failures.succeeded(ports.transcription.summarize(id, choice));
    if (!started && expected) {
      this.#patchCall(id, call =>
        call.digest === expected ? { ...call, digest: held?.digest ?? { status: 'none' } } : call,
      );
    }
    if (this.latestCall(id)) await this.#readSummary(id);
  }

  /** Where the call's sound can be played from; null once it is gone or can't be had. */
  audioUrl(id: string): Promise<string | null> {
    if (this.#audio?.id === id) return this.#audio.url;
    const cached = { id, url: this.#findAudio(id) };
    this.#audio = cached;
    void cached.url.then(url => {
      if (url === null && this.#audio === cached) this.#audio = undefined;
    });
    return cached.url;
  }

  latestCall(id: string): CallRecord | null {
    const { transcriptionCall } = this.#core.store.get();
    return transcriptionCall?.id === id ? transcriptionCall : null;
  }

  dispose(): void {
    this.#disposed = true;
  }

  #isOpen(id: string): boolean {
    return this.#core.store.get().ui.transcriptionCallId === id;
  }

  async #read(id: string): Promise<void> {
    const { store, ports } = this.#core;
    this.#reading += 1;
    const own = this.#reading;
    const wanted = () => !this.#disposed && own === this.#reading && this.#isOpen(id);
    store.patch({ transcriptionCallError: null });
    try {
      const transcriptionCall = await ports.transcription.call(id);
      if (wanted()) store.patch({ transcriptionCall });
    } catch (error) {
      if (!wanted()) return;
      const kind = readFailure(error);
      store.patch({
        transcriptionCallError: { id, kind },
        ...(kind === 'missing' && { transcriptionCall: null }),
      });
    }
  }

  /** What the user may be changing meanwhile stays as it is here. */
  async #readSummary(id: string): Promise<void> {
    const { ports, failures } = this.#core;
    this.#readingSummary += 1;
    const own = this.#readingSummary;
    const read = await failures.guarded(ports.transcription.call(id), null);
    if (!read || this.#disposed || own !== this.#readingSummary) return;
    // Once its sound is compressed or gone, the old address leads nowhere.
    if (this.latestCall(id)?.audio !== read.audio) this.#audio = undefined;
    this.#patchCall(id, ({ chapters: _, audio: __, ...call }) => ({
      ...call,
      digest: read.digest ?? { status: 'none' },
      ...(read.chapters && { chapters: read.chapters }),
      ...(read.audio && { audio: read.audio }),
    }));
  }

  async #findAudio(id: string): Promise<string | null> {
    const { ports, failures } = this.#core;
    try {
      return await ports.transcription.audioUrl(id);
    } catch (error) {
      if (portErrorCode(error) !== 'audio-expired') failures.report(error);
      else this.#patchCall(id, call => ({ ...call, audio: 'expired' }));
      return null;
    }
  }

  #showArchived(id: string, archived: boolean): void {
    this.#core.store.patch(state => ({
      transcription: changedRows(state, calls =>
        calls.map(row => {
          if (row.id !== id) return row;
          const { archived: _, ...call } = row;
          return archived ? { ...call, archived: true } : call;
        }),
      ),
    }));
  }

  #patchCall(id: string, change: (call: CallRecord) => CallRecord): void {
    this.#core.store.patch(({ transcriptionCall: call }) =>
      call?.id === id ? { transcriptionCall: change(call) } : {},
    );
  }
}

function readFailure(error: unknown): ReadFailure {
  switch (portErrorCode(error)) {
    case 'unknown-call':
      return 'missing';
    case 'unknown-port-method':
      return 'upgrade';
    default:
      return 'retry';
  }
}

/** What a row leaves out is so no longer. */
function withRow({ archived: _, kind: __, ...call }: CallRecord, row: CallSummary): CallRecord {
  return { ...call, ...row };
}

function digestUnderWay(
  digest: CallDigestState | undefined,
  choice: DigestChoice | undefined,
): CallDigestState {
  const previous = shownDigest(digest);
  const modelId = choice?.modelId ?? previous?.modelId ?? '';
  return { status: 'generating', modelId, previous, ...digestPick(choice ?? null) };
}

type Titled = Pick<AppState, 'transcriptionCall' | 'transcription'>;

function withTitle({ transcriptionCall: call, transcription }: Titled, id: string, title: string) {
  return {
    transcriptionCall: call?.id === id ? { ...call, title, titleEdited: true } : call,
    transcription: changedRows({ transcription }, calls =>
      calls.map(row => (row.id === id ? { ...row, title } : row)),
    ),
  };
}

function changedRows(
  { transcription }: Pick<AppState, 'transcription'>,
  change: (calls: readonly CallSummary[]) => readonly CallSummary[],
): AppState['transcription'] {
  return transcription && { ...transcription, calls: change(transcription.calls) };
}
