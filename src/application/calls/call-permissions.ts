/** What the system, or the browser, has to allow before calls can be recorded. */
import type { CapturePermissions, PermissionValue } from '../../domain/calls/recording.ts';
import type { HostPermissions } from '../../domain/sandbox/sandbox-state.ts';
import type { Capabilities } from '../ports/capabilities.ts';

/** Calls in a browser are noticed by the titles of its windows. */
type CallPermissionId = 'microphone' | 'systemAudio' | 'browserCalls';

export const CALL_PERMISSION_TEXTS = {
  microphone: 'transcription.perms.mic',
  systemAudio: 'transcription.perms.system',
  browserCalls: 'transcription.perms.browserCalls',
} as const;

export interface CallPermission {
  readonly id: CallPermissionId;
  readonly state: PermissionValue;
}

interface KnownPermissions {
  /** Null until they could be read. */
  readonly capture: CapturePermissions | null;
  readonly host: HostPermissions;
  /** Where the page records by itself. */
  readonly browserMicrophone: PermissionValue;
}

const UNREAD: CapturePermissions = { microphone: 'prompt', systemAudio: 'unsupported' };

/** Null where no calls are recorded. */
export function callPermissions(
  { transcription, controlled, executionPlatform }: Capabilities,
  { capture, host, browserMicrophone }: KnownPermissions,
): readonly CallPermission[] | null {
  if (!transcription || controlled) return null;
  if (transcription.capture === 'browser') return [{ id: 'microphone', state: browserMicrophone }];
  const { microphone, systemAudio } = capture ?? UNREAD;
  const asked: readonly CallPermission[] = [
    { id: 'microphone', state: microphone },
    { id: 'systemAudio', state: systemAudio },
  ];
  const noticing: CallPermission = {
    id: 'browserCalls',
    state: host.screenRecording === 'granted' ? 'granted' : 'prompt',
  };
  const isNoticed = executionPlatform === 'darwin' && host.screenRecording !== 'not-applicable';
  return [
    ...asked.filter(({ state }) => state !== 'unsupported'),
    ...(isNoticed ? [noticing] : []),
  ];
}
