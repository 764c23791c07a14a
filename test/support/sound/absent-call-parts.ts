/** Parts of the calls service that do nothing, or refuse. */
import type { TranscriptionError } from '../../../src/domain/calls/transcription-errors.ts';
import type {
  CallQueue,
  CallRecording,
  CallSummaries,
  SpeechWorker,
} from '../../../src/main/services/calls/service/service-parts.ts';

export const noRecording: CallRecording = {
  start() {},
  startRecording: async () => refuse('capture-unavailable'),
  includeSystemAudio: async () => refuse('not-recording'),
  appendAudio: async () => refuse('not-recording'),
  async stop() {},
  callerGone() {},
  shown: () => null,
  hiddenCall: () => null,
  live: () => null,
  isRecording: () => false,
  async dispose() {},
};

export const noQueue: CallQueue = {
  ready: () => null,
  current: () => null,
  cancel() {},
  again() {},
  abort() {},
  async pump() {},
};

export const noSummaries: CallSummaries = {
  shouldDigest: () => false,
  afterTranscription() {},
  run() {},
  busy: () => false,
  drop() {},
  clear() {},
};

export const noWorker: SpeechWorker = {
  measure: async () => refuse('local-unavailable'),
  encode: async () => refuse('local-unavailable'),
  decode: async () => refuse('local-unavailable'),
  dispose() {},
};

function refuse(reason: TranscriptionError): never {
  throw new Error(reason);
}
