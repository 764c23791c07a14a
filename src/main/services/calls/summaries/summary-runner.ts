/**
 * Has models write the summaries of calls, each from facts that the transcript proves. One summary of a
 * call is made at a time; what comes after it was given up is thrown away.
 */
import {
  type CallChapter,
  type CallDigest,
  type DigestChoice,
  digestPick,
  type FailedDigest,
  type GeneratingDigest,
  type ReadyDigest,
  shownDigest,
  transcriptHash,
} from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type { ReasoningEffort } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { transcriptionErrorCodeOf } from '../queue/transcription-error-code.ts';
import type { CallSummaries, PartOptions } from '../service/service-parts.ts';
import type { Prompt, SpeakerLabel } from './model-texts.ts';
import { extractFacts } from './windowed-facts.ts';
import { chaptersPrompt, hasChapters, parseChapters } from './write-chapters.ts';
import { assembleDigest, parseWritten, partlyWritten, writePrompt } from './written-summary.ts';

/** With fewer there is nothing to sum up. */
const MIN_WORDS = 25;
const DRAFT_EVERY_MS = 700;

export interface SummaryQuestion extends Prompt {
  readonly modelId: string;
  /** Null: as much as the model needs for this. */
  readonly reasoningEffort: ReasoningEffort | null;
  /** Is given all of the answer so far. */
  readonly onText: ((text: string) => void) | undefined;
}

export interface SummaryRunnerOptions extends PartOptions {
  /** The model where the user chose none; null when there is none at all. */
  readonly defaultModel: () => string | null;
  readonly ask: (question: SummaryQuestion) => Promise<string>;
  readonly label: (speakers: readonly CallSpeaker[]) => SpeakerLabel;
}

interface Run {
  /** As it was when the run began: later edits make the summary out of date. */
  readonly call: CallRecord;
  readonly modelId: string;
  readonly choice: DigestChoice | null;
  readonly generating: GeneratingDigest;
}

export class SummaryRunner implements CallSummaries {
  readonly #options: SummaryRunnerOptions;
  /** The one whose answer counts, for each call. */
  readonly #runs = new Map<string, Run>();

  constructor(options: SummaryRunnerOptions) {
    this.#options = options;
  }

  shouldDigest(segments: readonly TranscriptSegment[]): boolean {
    const words = segments.flatMap(({ text }) => text.match(/\S+/g) ?? []);
    return words.length >= MIN_WORDS;
  }

  afterTranscription({ id, digest }: CallRecord): void {
    this.run(id, shownDigest(digest), null);
  }

  run(id: string, previous: ReadyDigest | null, choice: DigestChoice | null): void {
    const { store, defaultModel, now } = this.#options;
    const call = store.get(id);
    if (!call) return;
    const modelId = choice?.modelId ?? defaultModel();
    if (modelId === null) {
      this.#fail(id, 'digest-no-model', { modelId, previous });
      return;
    }
    const state = { status: 'generating', modelId, previous, startedAt: now() } as const;
    const run: Run = { call, modelId, choice, generating: { ...state, ...digestPick(choice) } };
    this.#runs.set(id, run);
    store.update(id, { digest: { ...run.generating, stage: 'facts' } });
    this.#make(run);
  }

  busy(callId: string): boolean {
    return this.#runs.has(callId);
  }

  drop(callId: string): void {
    this.#runs.delete(callId);
  }

  clear(): void {
    this.#runs.clear();
  }

  /** Never fails. */
  async #make(run: Run): Promise<void> {
    const { store, log, now } = this.#options;
    const { call, modelId, choice, generating } = run;
    const { id, segments } = call;
    try {
      const [digest, chapters] = await Promise.all([this.#summarize(run), this.#chapters(run)]);
      if (!digest)
        log(`transcription: call ${id}: the model did not answer with facts or a summary`);
      if (!this.#ends(run)) return;
      const made = { modelId, createdAt: now(), sourceHash: transcriptHash(segments) };
      if (chapters) store.update(id, { chapters: { chapters, ...made } });
      if (digest) {
        const ready = { status: 'ready', digest, ...made, ...digestPick(choice) } as const;
        store.update(id, { digest: ready });
      } else this.#fail(id, 'digest-invalid', generating);
    } catch (error) {
      log(`transcription: call ${id}: summary failed: ${messageOf(error)}`);
      if (this.#ends(run)) this.#fail(id, transcriptionErrorCodeOf(error), generating);
    }
  }

  /** Null where the answers were not what was asked for. */
  async #summarize(run: Run): Promise<CallDigest | null> {
    const { segments, speakers, language } = run.call;
    const label = this.#options.label(speakers);
    const found = await extractFacts(segments, label, language, prompt => this.#ask(run, prompt));
    if (!found) return null;
    this.#show(run, { stage: 'text' }, true);

    let shownAt = Number.NEGATIVE_INFINITY;
    const answer = await this.#ask(run, writePrompt(found, label, language), text => {
      const now = this.#options.now();
      if (now - shownAt < DRAFT_EVERY_MS) return;
      const written = partlyWritten(text, found.facts);
      if (!written) return;
      shownAt = now;
      const draft = assembleDigest(found, written, { isDraft: true });
      this.#show(run, { stage: 'text', draft }, false);
    });
    const written = parseWritten(answer, found.facts);
    if (!written) return null;
    const { coveredUntilSec } = found;
    const digest = assembleDigest(found, written);
    return coveredUntilSec === undefined ? digest : { ...digest, coveredUntilSec };
  }

  /** Null leaves the call's chapters as they are. A summary is good without them. */
  async #chapters(run: Run): Promise<readonly CallChapter[] | null> {
    const { log, label } = this.#options;
    const { id, segments, speakers, language } = run.call;
    if (!hasChapters(segments)) return null;
    try {
      const prompt = chaptersPrompt(segments, label(speakers), language);
      const chapters = parseChapters(await this.#ask(run, prompt), segments);
      if (!chapters) log(`transcription: call ${id}: the model did not answer with chapters`);
      return chapters;
    } catch (error) {
      log(`transcription: call ${id}: chapters failed: ${messageOf(error)}`);
      return null;
    }
  }

  #ask(
    { modelId, choice }: Run,
    prompt: Prompt,
    onText?: SummaryQuestion['onText'],
  ): Promise<string> {
    const reasoningEffort = choice?.reasoningEffort ?? null;
    return this.#options.ask({ ...prompt, modelId, reasoningEffort, onText });
  }

  #show(run: Run, progress: Pick<GeneratingDigest, 'stage' | 'draft'>, isStored: boolean): void {
    const { store } = this.#options;
    const { id } = run.call;
    const isShown = store.get(id)?.digest?.status === 'generating';
    if (this.#runs.get(id) !== run || !isShown) return;
    store.update(id, { digest: { ...run.generating, ...progress } }, isStored);
  }

  /** Whether the outcome may be stored. While the application closes it may not: the next start asks again. */
  #ends(run: Run): boolean {
    const { store, closing } = this.#options;
    const { id } = run.call;
    if (this.#runs.get(id) !== run) return false;
    this.#runs.delete(id);
    return !closing() && store.get(id)?.status === 'ready';
  }

  #fail(
    id: string,
    error: TranscriptionError,
    { modelId, previous }: Pick<FailedDigest, 'modelId' | 'previous'>,
  ): void {
    this.#options.store.update(id, { digest: { status: 'failed', error, modelId, previous } });
  }
}
