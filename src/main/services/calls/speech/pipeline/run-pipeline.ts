/** Transcribes a call's file. It blocks for long, and so belongs into the worker. */
import type { TranscriptResult } from '../../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../../domain/calls/transcription-errors.ts';
import { WavReader } from '../../audio/call-audio.ts';
import { cancelEcho } from '../echo/cancel-echo.ts';
import { engineFor } from '../engine/sherpa-engine.ts';
import { InstalledModels } from '../models/installed-models.ts';
import { type OnProgress, transcribe } from './transcribe.ts';

export interface PipelineInput {
  readonly wavPath: string;
  /** The folder of the set of models. */
  readonly modelsDir: string;
  readonly threads: number;
  readonly onProgress?: OnProgress;
  readonly signal?: AbortSignal;
}

export async function runPipeline(input: PipelineInput): Promise<TranscriptResult> {
  const { wavPath, modelsDir, threads, onProgress = () => {}, signal } = input;
  signal?.throwIfAborted();
  if (new InstalledModels(modelsDir).missing().length > 0) {
    throw new Error('models-missing' satisfies TranscriptionError);
  }
  const call = WavReader.open(wavPath);
  try {
    onProgress('prepare', 0);
    // The call store removes one that a crash has left.
    const cleaned = await cancelEcho(call, `${wavPath}.me-aec.pcm`, {
      signal,
      onProgress: done => onProgress('prepare', 0.02 * done),
    });
    try {
      return await transcribe(cleaned.audio, engineFor(modelsDir, threads), onProgress, signal);
    } finally {
      cleaned.release();
    }
  } finally {
    call.close();
  }
}
