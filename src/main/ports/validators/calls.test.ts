import { expect, test } from 'vitest';
import {
  callId,
  callSearchOptions,
  digestModelChoice,
  exportFormat,
  importFileInfo,
  pcmChunk,
  retentionDays,
  segmentId,
  speakerId,
  timeZone,
} from './calls.ts';
import { IpcValidationError } from './ipc-validate.ts';

const file = { name: 'call.mp4', type: '', size: 0, durationSec: 0.5 };
const chosen = { modelId: 'some/model', reasoningEffort: null };
const NO_AUDIO = 'pcm is not 16-bit audio of at most 1 MB';

test.each<[value: unknown, check: (value: unknown) => unknown]>([
  ['0A1b2c3d-0000-4000-8000-0123456789ab', callId],
  [null, retentionDays],
  [90, retentionDays],
  ['r123', speakerId],
  ['America/Argentina/Buenos_Aires', timeZone],
  ['Etc/GMT+3', timeZone],
  [{ archived: false }, callSearchOptions],
  [{ ...chosen, reasoningEffort: 'high' }, digestModelChoice],
  [file, importFileInfo],
])('takes %j', (value, check) => {
  expect(check(value)).toStrictEqual(value);
});

test('takes audio up to a megabyte, and a model without an effort', () => {
  expect(pcmChunk(new Uint8Array(1_048_576))).toHaveLength(1_048_576);
  expect(digestModelChoice({ modelId: 'some/model' })).toStrictEqual(chosen);
});

test.each<[reason: string, check: (value: unknown) => unknown, value: unknown]>([
  ['callId is not a uuid', callId, '0a1b2c3d000040008000-0123456789ab'],
  [NO_AUDIO, pcmChunk, new Uint8Array(3)],
  [NO_AUDIO, pcmChunk, new Uint8Array(0)],
  [NO_AUDIO, pcmChunk, new Uint8Array(1_048_578)],
  [NO_AUDIO, pcmChunk, [0, 0]],
  ['retention is not 7, 30, 90 or null', retentionDays, undefined],
  ['format is not md, docx, srt or vtt', exportFormat, 'pdf'],
  ['segmentId is not a segment', segmentId, 'seg-1234567'],
  ['speakerId is not a speaker', speakerId, 's'],
  ['timeZone is not a time zone name', timeZone, '+03:00'],
  ['timeZone is not a time zone name', timeZone, 'A'.repeat(65)],
  ['search options are not { archived }', callSearchOptions, { archived: true, all: true }],
  ['choice is not an object', digestModelChoice, []],
  ['choice has unknown fields', digestModelChoice, { temperature: 1 }],
  ['choice.modelId', digestModelChoice, { modelId: ' ' }],
  ['choice.reasoningEffort', digestModelChoice, { ...chosen, reasoningEffort: 'huge' }],
  ['file has unknown fields', importFileInfo, { ...file, path: '/a', size: -1 }],
  ['file size is not a size', importFileInfo, { ...file, size: -1, durationSec: -1 }],
  ['file duration is not a duration', importFileInfo, { ...file, durationSec: Infinity, name: 1 }],
  ['name must be a string ≤ 255', importFileInfo, { ...file, name: 1 }],
])('refuses with "%s"', (reason, check, value) => {
  expect(() => check(value)).toThrow(new IpcValidationError(reason));
});
