/** The recorded calls as a library: searched, imported, exported and asked about. */
import type { CallExportFormat } from '../../domain/calls/call-exports.ts';
import { withoutFolder } from '../../domain/calls/call-imports.ts';
import { CALL_QUERY_CHARS } from '../../domain/calls/call-search.ts';
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { draftKeyOf } from '../chats/draft-store.ts';
import type { Capabilities } from '../ports/capabilities.ts';
import { CallFailures } from './call-failures.ts';
import { ImportQueue } from './import-queue.ts';
import type { MediaDecoder } from './media/media-decoder.ts';

export interface CallsDeps
  extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'drafts' | 'newChat'> {
  readonly capabilities: Pick<Capabilities, 'transcription'>;
  /** Only where the page can decode sound. */
  readonly mediaDecoder: MediaDecoder | undefined;
  openCall(id: string): void;
}

export class CallsController {
  readonly #core: CallsDeps;
  readonly #failures: CallFailures;
  readonly #imports: ImportQueue | null;
  /** Only the answer of the newest search counts. */
  #searching = 0;
  #focusSeq = 0;
  #disposed = false;

  constructor(core: CallsDeps) {
    const { capabilities, mediaDecoder } = core;
    this.#core = core;
    this.#failures = new CallFailures(core.toasts);
    this.#imports =
      capabilities.transcription && mediaDecoder
        ? new ImportQueue({ ...core, mediaDecoder, failures: this.#failures })
        : null;
  }

  get canImport(): boolean {
    return this.#imports !== null;
  }

  /** A query without words takes away what was found. */
  async search(query: string, archived = false): Promise<void> {
    const { store, ports } = this.#core;
    this.#searching += 1;
    const own = this.#searching;
    if (query.trim() === '') {
      store.patch({ callSearch: null });
      return;
    }
    store.patch(({ callSearch }) => ({
      callSearch: { query, status: 'searching', results: callSearch?.results ?? [] },
    }));
    // People paste whole phrases to find them.
    const asked = query.slice(0, CALL_QUERY_CHARS);
    const found = await ports.transcription.search(asked, { archived }).catch(() => null);
    if (this.#disposed || own !== this.#searching) return;
    store.patch({
      callSearch: { query, status: found ? 'done' : 'failed', results: found ?? [] },
    });
  }

  /** Opens a call, at a phrase if one was found. */
  openHit(callId: string, segmentId: string | null): void {
    this.#focusSeq += 1;
    this.#core.store.patch({
      transcriptionFocus: segmentId === null ? null : { callId, segmentId, seq: this.#focusSeq },
    });
    this.#core.openCall(callId);
  }

  /** The phrase was brought into view. By then another one may be asked for. */
  focusDone(seq: number): void {
    this.#core.store.patch(({ transcriptionFocus: focus }) =>
      focus?.seq === seq ? { transcriptionFocus: null } : {},
    );
  }

  /** One after another. Gives the calls that were made. */
  async importFiles(files: readonly File[]): Promise<readonly CallSummary[]> {
    return this.#imports?.importFiles(files) ?? [];
  }

  cancelImport(): void {
    this.#imports?.cancel();
  }

  /** Answers whether a file was saved: the user may cancel the dialog. */
  async exportCall(id: string, format: CallExportFormat): Promise<boolean> {
    const { ports, toasts } = this.#core;
    const exporting = ports.transcription.exportCall(id, format, timeZone());
    const saved = await this.#failures.guarded(exporting, null);
    if (saved === null) return false;
    if (!this.#disposed) {
      toasts.toastKey('transcription.export.saved', 'info', { name: withoutFolder(saved) });
    }
    return true;
  }

  /** Begins a task with these words, unless the user has begun one. */
  askAboutCalls(prompt: string): void {
    const { drafts, newChat } = this.#core;
    newChat();
    drafts.set(draftKeyOf(null), draft => (draft.text === '' ? { text: prompt } : {}));
  }

  dispose(): void {
    this.#disposed = true;
    this.#imports?.cancel();
  }
}

/** Null where the system has none. */
function timeZone(): string | null {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone || null;
}
