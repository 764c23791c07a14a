/** Decides what a recording that the user starts is to hear. */
import { callBrowserName } from '../../../../domain/calls/call-apps.ts';
import type { CaptureKind } from '../../../../domain/calls/calls.ts';
import type { RecordingOrigin, RecordingRequest } from '../../../../domain/calls/recording.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type { OsFamily } from '../../../../shell/shell.ts';
import type { CallCapture } from '../capture/call-capture.ts';
import { type DetectedCall, detectCallApp, micBrowser } from '../detection/call-processes.ts';

export interface RecordingTarget {
  readonly call: DetectedCall | null;
  /** In place of the name of an app. */
  readonly label: string | null;
  /** A browser with a call that isn't known. */
  readonly browser?: DetectedCall;
  /** Whose sound is the other side; without any it is all that the computer plays. */
  readonly pids: readonly number[];
  readonly capture: CaptureKind;
}

const MIC_ONLY: RecordingTarget = { call: null, label: null, pids: [], capture: 'mic' };
export const SYSTEM_SOUND: RecordingTarget = { ...MIC_ONLY, capture: 'system' };
const TAB: RecordingTarget = { ...MIC_ONLY, capture: 'tab' };

export interface ChosenTarget {
  readonly target: RecordingTarget;
  /** A call that can't be heard: the system keeps its sound from us. */
  readonly deniedCall?: DetectedCall | null;
}

export interface TargetOptions {
  readonly capture: CallCapture;
  readonly os: OsFamily;
  /** Whether calls are noticed at all. */
  readonly detect: boolean;
  readonly language: () => 'ru' | 'en';
}

export async function chooseTarget(
  source: RecordingOrigin,
  kind: RecordingRequest,
  options: TargetOptions,
): Promise<ChosenTarget> {
  if (source === 'browser') return { target: kind === 'meeting' ? MIC_ONLY : TAB };
  const { capture } = options;
  if (!capture.available) throw new Error('capture-unavailable' satisfies TranscriptionError);
  if (kind === 'meeting') return { target: MIC_ONLY };
  const target = await soundOfCall(kind, options);
  if (kind === 'call' || target === MIC_ONLY) return { target };
  const permissions = await capture.permissions().catch(() => null);
  if (permissions?.systemAudio !== 'denied') return { target };
  return { target: MIC_ONLY, deniedCall: target.call ?? target.browser ?? null };
}

export function targetOf(call: DetectedCall): RecordingTarget {
  return { call, label: null, pids: call.pids, capture: 'app' };
}

async function soundOfCall(
  kind: 'auto' | 'call',
  { capture, os, detect, language }: TargetOptions,
): Promise<RecordingTarget> {
  const processes = await capture.processes().catch(() => []);
  const call = detect ? detectCallApp(processes, os) : null;
  if (call) return targetOf(call);
  if (kind === 'call') return SYSTEM_SOUND;
  const browser = micBrowser(processes, os);
  if (!browser) return MIC_ONLY;
  const label = callBrowserName(browser.app.name, language());
  return { call: null, label, browser, pids: browser.pids, capture: 'app' };
}
