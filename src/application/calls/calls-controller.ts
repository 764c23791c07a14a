/** The recorded calls as a library: searched, imported, exported and asked about. */
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { draftKeyOf } from '../chats/draft-store.ts';
import type { Capabilities } from '../ports/capabilities.ts';
import { CallFailures } from './call-failures.ts';
import type { ImportFile } from './import-file.ts';
import { ImportQueue } from './import-queue.ts';
import type { MediaDecoder } from './media-decoder.ts';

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
  #focusSeq = 0;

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
  async importFiles(files: readonly ImportFile[]): Promise<readonly CallSummary[]> {
    return this.#imports?.importFiles(files) ?? [];
  }

  cancelImport(): void {
    this.#imports?.cancel();
  }

  /** Begins a task with these words, unless the user has begun one. */
  askAboutCalls(prompt: string): void {
    const { drafts, newChat } = this.#core;
    newChat();
    drafts.set(draftKeyOf(null), draft => (draft.text === '' ? { text: prompt } : {}));
  }

  dispose(): void {
    this.#imports?.cancel();
  }
}
