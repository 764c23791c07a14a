import { type FamilyParsers, optional } from '../argument-parser.ts';
import {
  audioChannel,
  callId,
  callTitle,
  digestModelChoice,
  importFileInfo,
  pcmChunk,
  recordingKind,
  recordingSource,
  retentionDays,
  segmentId,
  segmentText,
  speakerId,
  speakerName,
  transcriptionEngine,
  transcriptionPermission,
} from '../validators/calls.ts';
import { uuid } from '../validators/ipc-validate.ts';
import { flag } from '../validators/port-parsers.ts';

const importId = (value: unknown) => uuid(value);

export const TRANSCRIPTION_ARGUMENTS = {
  state: [],
  setEngine: [transcriptionEngine],
  completeSetup: [],
  installModels: [],
  pauseModels: [],
  measureHardware: [],
  requestPermission: [transcriptionPermission],
  startRecording: [recordingSource, optional(recordingKind)],
  includeSystemAudio: [],
  setRetention: [retentionDays],
  appendAudio: [callId, audioChannel, pcmChunk],
  stopRecording: [flag('discard')],
  call: [callId],
  rename: [callId, callTitle],
  updateSegment: [callId, segmentId, segmentText],
  renameSpeaker: [callId, speakerId, speakerName],
  remove: [callId],
  archive: [callId, flag('archived')],
  retry: [callId],
  summarize: [callId, optional(digestModelChoice)],
  audioUrl: [callId],
  saveAudio: [callId, callTitle],
  importStart: [importFileInfo],
  importAppend: [importId, pcmChunk],
  importFinish: [importId],
  importCancel: [importId],
} as const satisfies FamilyParsers<'transcription'>;
