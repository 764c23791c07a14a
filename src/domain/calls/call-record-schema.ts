/** Checks stored calls and what transcriptions give. Fields that newer versions add stay. */
import { z } from 'zod';
import { isRecord } from '../../shared/unknown-values.ts';
import { REASONING_EFFORTS } from '../tasks/task-settings.ts';
import {
  type CallChapters,
  type CallDigest,
  type CallDigestState,
  DIGEST_SECTIONS,
  type DigestItem,
  type ReadyDigest,
} from './call-digest.ts';
import { CALL_STATUSES, type CallRecord, TRANSCRIPTION_ENGINES } from './call-record.ts';
import { isSpeakerId } from './calls.ts';
import {
  type CallSpeaker,
  TRANSCRIPTION_STAGES,
  type TranscriptResult,
  type TranscriptSegment,
  type TranscriptWord,
} from './transcript.ts';
import { TRANSCRIPTION_ERRORS } from './transcription-errors.ts';

const speakerId = z.string().refine(isSpeakerId);
const nullableText = z.string().nullable();

export const transcriptionStageSchema = z.enum(TRANSCRIPTION_STAGES);

const transcriptSegmentSchema = z.looseObject({
  id: z.string(),
  speaker: speakerId,
  start: z.number(),
  end: z.number(),
  text: z.string(),
  words: z.custom<readonly TranscriptWord[]>(isWords),
  language: nullableText.exactOptional(),
}) satisfies z.ZodType<TranscriptSegment>;

const speakerSchema = z.looseObject({
  id: speakerId,
  name: nullableText,
}) satisfies z.ZodType<CallSpeaker>;

export const transcriptResultSchema = z.object({
  segments: z.array(transcriptSegmentSchema),
  speakers: z.array(speakerSchema),
  language: nullableText,
  durationSec: z.number(),
}) satisfies z.ZodType<TranscriptResult>;

const digestItem = z.looseObject({
  text: z.string(),
  speaker: speakerId.nullable(),
  segmentId: nullableText,
  quote: nullableText.exactOptional(),
  owner: nullableText.exactOptional(),
  due: nullableText.exactOptional(),
  clarify: nullableText.exactOptional(),
}) satisfies z.ZodType<DigestItem>;
const digestItems = z.array(digestItem);

const digest = z.looseObject({
  lead: z.string(),
  highlights: digestItems,
  decisions: digestItems,
  tasks: digestItems,
  questions: digestItems,
  risks: digestItems.exactOptional(),
  kind: z.string().exactOptional(),
  order: z.array(z.enum(DIGEST_SECTIONS)).exactOptional(),
  coveredUntilSec: z.number().exactOptional(),
}) satisfies z.ZodType<CallDigest>;

const pick = {
  chosen: z.literal(true).exactOptional(),
  reasoningEffort: z.enum(REASONING_EFFORTS).nullable().exactOptional(),
};

const readyDigest = z.looseObject({
  status: z.literal('ready'),
  digest,
  modelId: z.string(),
  createdAt: z.number(),
  sourceHash: z.string(),
  ...pick,
}) satisfies z.ZodType<ReadyDigest>;

const digestState = z.discriminatedUnion('status', [
  z.looseObject({ status: z.literal('none') }),
  z.looseObject({ status: z.literal('skipped') }),
  readyDigest,
  z.looseObject({
    status: z.literal('generating'),
    modelId: z.string(),
    previous: readyDigest.nullable(),
    startedAt: z.number().exactOptional(),
    stage: z.enum(['facts', 'text']).exactOptional(),
    draft: digest.exactOptional(),
    ...pick,
  }),
  z.looseObject({
    status: z.literal('failed'),
    error: z.string(),
    modelId: nullableText,
    previous: readyDigest.nullable(),
  }),
]) satisfies z.ZodType<CallDigestState>;

const chapters = z.looseObject({
  chapters: z.array(
    z.looseObject({
      id: z.string(),
      title: z.string(),
      segmentId: z.string(),
      start: z.number(),
      summary: nullableText,
    }),
  ),
  modelId: z.string(),
  createdAt: z.number(),
  sourceHash: z.string(),
}) satisfies z.ZodType<CallChapters>;

export const storedCallSchema = z.looseObject({
  id: z.string(),
  title: nullableText,
  appId: nullableText,
  appName: nullableText,
  startedAt: z.number(),
  durationSec: z.number(),
  status: z.enum(CALL_STATUSES),
  progress: z.number().nullable(),
  stage: transcriptionStageSchema.nullable(),
  error: z.enum(TRANSCRIPTION_ERRORS).catch('failed').nullable(),
  speakerCount: z.number(),
  language: nullableText,
  snippet: nullableText,
  engine: z.enum(TRANSCRIPTION_ENGINES),
  archived: z.boolean().exactOptional(),
  kind: z.literal('meeting').exactOptional(),
  speakers: z.array(speakerSchema),
  segments: z.array(transcriptSegmentSchema),
  digest: digestState.exactOptional(),
  chapters: chapters.exactOptional(),
  source: z.looseObject({ kind: z.literal('import'), fileName: z.string() }).exactOptional(),
  titleEdited: z.boolean(),
  audio: z.enum(['opus', 'expired']).exactOptional(),
  updatedAt: z.number(),
}) satisfies z.ZodType<CallRecord>;

/** By hand: a long call has ten thousand words, and hundreds of calls are read at a start. */
function isWords(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.every(
      word =>
        isRecord(word) &&
        typeof word.text === 'string' &&
        typeof word.start === 'number' &&
        typeof word.end === 'number',
    )
  );
}
