/** What is told and stored of a recording when it begins. */
import {
  type CallRecord,
  newCallRecord,
  type TranscriptionEngine,
} from '../../../../domain/calls/call-record.ts';
import type { RecordingOrigin, RecordingState } from '../../../../domain/calls/recording.ts';
import type { ChosenTarget } from './recording-target.ts';

export interface RecordingStart extends ChosenTarget {
  readonly source: RecordingOrigin;
  /** A call was noticed. */
  readonly auto: boolean;
}

export function recordingState(
  callId: string,
  { target, deniedCall, source, auto }: RecordingStart,
  more: Pick<RecordingState, 'startedAt' | 'live'>,
): RecordingState {
  const { call, label, capture } = target;
  return {
    ...more,
    callId,
    appId: call?.app.id ?? null,
    appName: call?.app.name ?? label,
    auto,
    source,
    capture,
    ...(capture === 'mic' && { kind: 'meeting' }),
    ...(deniedCall !== undefined && { hint: 'system-audio-denied' }),
  };
}

export function recordedCall(
  { callId, appId, appName, startedAt, kind }: RecordingState,
  engine: TranscriptionEngine,
): CallRecord {
  return newCallRecord({
    id: callId,
    title: null,
    appId,
    appName,
    startedAt,
    durationSec: 0,
    status: 'recording',
    engine,
    ...(kind && { kind }),
  });
}
