/** What this build can't do with calls yet: it says so, and calls wait as they are. */
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type { CallQueue, CallRecording, SpeechModels, SpeechWorker } from './service-parts.ts';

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
  abort() {},
  async pump() {},
};

export const noModels: SpeechModels = {
  state: () => ({ status: 'unavailable' }),
  root: () => '',
  usable: () => false,
  needsCheck: () => false,
  distrust() {},
  install: async () => refuse('local-unavailable'),
  pause() {},
  dispose() {},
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
