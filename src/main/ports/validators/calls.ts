/** The checks of what is asked about recorded calls. */
import { z } from 'zod';
import type { DigestChoice } from '../../../domain/calls/call-digest.ts';
import { CALL_EXPORT_FORMATS } from '../../../domain/calls/call-exports.ts';
import type { ImportFileInfo } from '../../../domain/calls/call-imports.ts';
import { CALL_QUERY_CHARS } from '../../../domain/calls/call-search.ts';
import { isSpeakerId, TRANSCRIPTION_CHUNK_MAX } from '../../../domain/calls/calls.ts';
import { RETENTION_DAYS, type RetentionDays } from '../../../domain/calls/transcription-state.ts';
import {
  choice,
  fail,
  formOf,
  integer,
  isRecord,
  MODEL_ID_MAX,
  reasoningEffort,
  str,
  uuid,
} from './ipc-validate.ts';
import { text } from './port-parsers.ts';

const IMPORT_SECONDS_MAX = 10_000_000;
const SEGMENT_ID = /^seg-\d{1,6}$/;
const TIME_ZONE = /^[A-Za-z][A-Za-z0-9_+\-/]{0,63}$/;

const searchOptionsSchema = z.strictObject({ archived: z.boolean() });

export const transcriptionEngine = choice('engine', ['local', 'server']);
export const transcriptionPermission = choice('permission', ['microphone', 'systemAudio']);
export const recordingSource = choice('source', ['native', 'browser']);
export const recordingKind = choice('kind', ['auto', 'call', 'meeting']);
export const audioChannel = choice('channel', ['me', 'them']);
export const exportFormat = choice('format', CALL_EXPORT_FORMATS);

export const callTitle = text(200, 'title');
export const segmentText = text(10_000, 'text');
export const speakerName = text(100, 'name');
export const callSearchQuery = text(CALL_QUERY_CHARS, 'query');

export function callId(value: unknown): string {
  return uuid(value, 'callId');
}

/** How long the audio is kept; null: for ever. */
export function retentionDays(value: unknown): RetentionDays {
  if (value === null) return null;
  return RETENTION_DAYS.find(days => days === value) ?? fail('retention is not 7, 30, 90 or null');
}

/** Two bytes for each sample. */
export function pcmChunk(value: unknown): Uint8Array {
  const isAudio =
    value instanceof Uint8Array &&
    value.length > 0 &&
    value.length <= TRANSCRIPTION_CHUNK_MAX &&
    value.length % 2 === 0;
  return isAudio ? value : fail('pcm is not 16-bit audio of at most 1 MB');
}

export function segmentId(value: unknown): string {
  return typeof value === 'string' && SEGMENT_ID.test(value)
    ? value
    : fail('segmentId is not a segment');
}

export function speakerId(value: unknown): string {
  return isSpeakerId(value) ? value : fail('speakerId is not a speaker');
}

export function callSearchOptions(value: unknown): z.infer<typeof searchOptionsSchema> {
  return formOf(searchOptionsSchema, value, 'search options are not { archived }');
}

export function timeZone(value: unknown): string {
  return typeof value === 'string' && TIME_ZONE.test(value)
    ? value
    : fail('timeZone is not a time zone name');
}

export function digestModelChoice(value: unknown): DigestChoice {
  const given = recordOf(value, ['modelId', 'reasoningEffort'], 'choice');
  const modelId = str(given.modelId, 'choice.modelId', MODEL_ID_MAX);
  if (modelId.trim() === '') return fail('choice.modelId');
  const effort = given.reasoningEffort ?? null;
  return {
    modelId,
    reasoningEffort: effort === null ? null : reasoningEffort(effort, 'choice.reasoningEffort'),
  };
}

export function importFileInfo(value: unknown): ImportFileInfo {
  const given = recordOf(value, ['name', 'type', 'size', 'durationSec'], 'file');
  const size = integer(given.size, 0, Number.MAX_SAFE_INTEGER, 'file size is not a size');
  const durationSec = duration(given.durationSec);
  return {
    name: str(given.name, 'name', 255),
    type: str(given.type, 'type', 100),
    size,
    durationSec,
  };
}

function duration(value: unknown): number {
  const isDuration = typeof value === 'number' && value >= 0 && value <= IMPORT_SECONDS_MAX;
  return isDuration ? value : fail('file duration is not a duration');
}

function recordOf(
  value: unknown,
  fields: readonly string[],
  name: string,
): Readonly<Record<string, unknown>> {
  if (!isRecord(value)) return fail(`${name} is not an object`);
  const isKnown = Object.keys(value).every(key => fields.includes(key));
  return isKnown ? value : fail(`${name} has unknown fields`);
}
