/** What is asked of the router about calls: their words, their titles and their summaries. */
import type { RouterModel } from '../../../domain/account/router-records.ts';
import {
  TITLE_MAX_TOKENS,
  TITLE_SYSTEM_PROMPT,
  TITLE_TIMEOUT_MS,
  titlePrompt,
} from '../../../domain/calls/call-titles.ts';
import type { TranscriptResult, TranscriptSegment } from '../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../domain/calls/transcription-errors.ts';
import type { TranscriptionOffer } from '../../../domain/calls/transcription-state.ts';
import { titleReasoningFor } from '../../../domain/chats/chat-title-prompt.ts';
import { cleanTitle } from '../../../domain/chats/chat-titles.ts';
import { DEFAULT_MODEL_ID, implicitDefaultModel } from '../../../domain/models/model-choice.ts';
import type { ReasoningEffort } from '../../../domain/tasks/task-settings.ts';
import { ROUTER_STT_TIMEOUT_MS, RouterStt } from '../../services/calls/router/router-stt.ts';
import type { SummaryQuestion } from '../../services/calls/summaries/summary-runner.ts';
import type { WorkerClient } from '../../services/calls/worker/worker-client.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { Account } from '../account/account.ts';

const DIGEST_MAX_TOKENS = 16_000;
/** Models that think send a sign of life meanwhile. */
const DIGEST_LIMITS = { idleMs: 90_000, totalMs: 900_000 };

export interface RouterRequestsOptions {
  readonly account: Pick<Account, 'client' | 'key'>;
  readonly catalog: Pick<CatalogService, 'list' | 'transcriptionModels'>;
  readonly worker: Pick<WorkerClient, 'encode'>;
}

export class RouterRequests {
  readonly #options: RouterRequestsOptions;

  constructor(options: RouterRequestsOptions) {
    this.#options = options;
  }

  offer(): TranscriptionOffer | null {
    return transcriptionOffer(this.#options.catalog.transcriptionModels());
  }

  async transcribe(
    file: string,
    { modelId, diarization }: TranscriptionOffer,
    signal: AbortSignal,
  ): Promise<TranscriptResult> {
    const { account, worker } = this.#options;
    const key = account.key();
    if (key === undefined) throw new Error('server-unavailable' satisfies TranscriptionError);
    const speech = new RouterStt({
      model: modelId,
      diarization,
      encodeTrack: (track, out, abort) => worker.encode({ id: out, file: track, out }, abort),
      post: (form, abort) =>
        account.client().audioTranscription(key, form, ROUTER_STT_TIMEOUT_MS, abort),
    });
    return speech.transcribe(file, signal);
  }

  /** Null where there is nobody to ask, or nothing to name. */
  async title(
    segments: readonly TranscriptSegment[],
    language: string | null,
  ): Promise<string | null> {
    const { account, catalog } = this.#options;
    const key = account.key();
    if (key === undefined || segments.length === 0) return null;
    const model = implicitDefaultModel(catalog.list(), null)?.id ?? DEFAULT_MODEL_ID;
    const prompt = titlePrompt(segments, language);
    const limits = [TITLE_MAX_TOKENS, TITLE_TIMEOUT_MS] as const;
    return cleanTitle(
      await account.client().complete(key, model, TITLE_SYSTEM_PROMPT, prompt, ...limits),
    );
  }

  /** The model of summaries for which the user picked none; null where there is none to be had. */
  summaryModel(ofTasks: string | undefined): string | null {
    const chosen = ofTasks?.trim();
    return chosen || (implicitDefaultModel(this.#options.catalog.list(), null)?.id ?? null);
  }

  async summarize(question: SummaryQuestion): Promise<string> {
    const { account, catalog } = this.#options;
    const { modelId, system, user, onText } = question;
    const key = account.key();
    if (key === undefined) throw new Error('server-auth' satisfies TranscriptionError);
    const model = catalog.list().find(({ id }) => id === modelId);
    const effort = question.reasoningEffort ?? summaryEffort(model);
    const request = [key, modelId, system, user, DIGEST_MAX_TOKENS, DIGEST_LIMITS] as const;
    return account.client().completeStreamed(...request, effort, onText);
  }
}

/** Null for a model that doesn't reason. */
function summaryEffort(
  model: Pick<RouterModel, 'reasoningEfforts'> | undefined,
): ReasoningEffort | null {
  return model?.reasoningEfforts.includes('low') ? 'low' : titleReasoningFor(model);
}

/** The first that can be had. */
function transcriptionOffer(models: readonly RouterModel[]): TranscriptionOffer | null {
  const model = models.find(({ available }) => available);
  if (!model) return null;
  const { pricePerMinute = null, diarization = false } = model.transcription ?? {};
  return { modelId: model.id, pricePerMinute, diarization };
}
