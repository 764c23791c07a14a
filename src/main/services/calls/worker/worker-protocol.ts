/** What the main process and the process that works on audio say to each other. */
import { z } from 'zod';
import {
  transcriptionStageSchema,
  transcriptResultSchema,
} from '../../../../domain/calls/call-record-schema.ts';
import type { AudioChannel, LiveSegment } from '../../../../domain/calls/recording.ts';
import type { TranscriptionStage, TranscriptResult } from '../../../../domain/calls/transcript.ts';

/** Set to "1" in the environment of the worker; without it the program does nothing. */
export const WORKER_VARIABLE = 'TARN_TRANSCRIPTION_WORKER';

const channel = z.enum(['me', 'them']) satisfies z.ZodType<AudioChannel>;
const id = z.string();
/** The folder of the speech models, and how many threads recognise with them. */
const engine = { models: z.string(), threads: z.int().positive() };
const files = { file: z.string(), out: z.string() };

/** An answer repeats the id of its job. */
export const workerJobSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('transcribe'), id, file: z.string(), ...engine }),
  z.object({ type: z.literal('measure'), id, ...engine }),
  /** From WAV to Ogg Opus. */
  z.object({ type: z.literal('encode'), id, ...files }),
  z.object({ type: z.literal('decode'), id, ...files }),
  z.object({ type: z.literal('live-start'), id, ...engine }),
  /** 16-bit mono at 16 kHz. */
  z.object({ type: z.literal('live-audio'), id, channel, pcm: z.instanceof(Uint8Array) }),
  z.object({ type: z.literal('live-stop'), id }),
]);
export type WorkerJob = z.infer<typeof workerJobSchema>;
export type WorkerJobOf<Type extends WorkerJob['type']> = Extract<WorkerJob, { type: Type }>;

const liveSegment = z.object({
  id: z.string(),
  channel,
  start: z.number(),
  end: z.number(),
  text: z.string(),
}) satisfies z.ZodType<LiveSegment>;

export const workerMessageSchema = z.discriminatedUnion('type', [
  /** The share of the whole job that is done. It also says that the worker is still alive. */
  z.object({
    type: z.literal('progress'),
    id,
    stage: transcriptionStageSchema,
    fraction: z.number().min(0).max(1),
  }),
  z.object({
    type: z.literal('done'),
    id,
    result: transcriptResultSchema as z.ZodType<TranscriptResult>,
  }),
  /** Seconds of work for each second of audio. */
  z.object({ type: z.literal('measured'), id, rtf: z.number() }),
  /** The bytes written by an encode, or the seconds of audio found by a decode. */
  z.object({ type: z.literal('coded'), id, value: z.number() }),
  z.object({ type: z.literal('live-segment'), id, segment: liveSegment }),
  z.object({ type: z.literal('failed'), id, error: z.string() }),
  z.object({ type: z.literal('log'), line: z.string() }),
]);
export type WorkerMessage = z.infer<typeof workerMessageSchema>;

/** Gives the main process a message. */
export type SendMessage = (message: WorkerMessage) => void;

/** Told of where a transcription is at, and of the share of the whole work that is done. */
export type OnStage = (stage: TranscriptionStage, fraction: number) => void;
