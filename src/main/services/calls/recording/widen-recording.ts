/** Lets a recording of the microphone alone take the sound of others too. */
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { DetectedCall } from '../detection/call-processes.ts';
import type { CallStore } from '../store/call-store.ts';
import type { ActiveRecording } from './active-recording.ts';
import type { NativeSound } from './native-sound.ts';
import type { RecordingTarget } from './recording-target.ts';

interface Options {
  readonly store: CallStore;
  readonly log: (line: string) => void;
  /** Whether the recording has ended meanwhile. */
  readonly isOver: () => boolean;
  /** Gives whether the recording goes on. */
  readonly fillGap: () => Promise<boolean>;
  /** The call can't be heard. */
  readonly refused: (call: DetectedCall) => void;
  /** Nothing can be heard any more. */
  readonly lost: () => void;
  readonly changed: () => void;
}

/** Where the others can't be heard the recording stays as it was. */
export async function widenRecording(
  recording: ActiveRecording,
  target: RecordingTarget,
  options: Options,
): Promise<void> {
  const { native } = recording;
  if (!native || recording.isWidening || recording.state.capture !== 'mic') return;
  recording.isWidening = true;
  try {
    await native.change(() => widen(recording, native, target, options));
  } finally {
    recording.isWidening = false;
  }
}

async function widen(
  recording: ActiveRecording,
  native: NativeSound,
  { call, label, pids, capture }: RecordingTarget,
  { store, log, isOver, fillGap, refused, lost, changed }: Options,
): Promise<void> {
  if (isOver()) return;
  await native.stop();
  if (isOver()) return;
  const { state: earlier } = recording;
  const { kind: _, hint: __, ...rest } = earlier;
  const [appId, appName] = [call?.app.id ?? null, call?.app.name ?? label];
  recording.state = { ...rest, appId, appName, capture };
  recording.call = call;
  recording.heard = pids;
  if (!(await fillGap())) return;
  try {
    await native.start(pids);
    if (isOver()) return;
    log(`transcription: the recording takes ${appName ?? 'the computer’s'} sound too`);
    store.update(earlier.callId, { appId, appName, kind: undefined });
  } catch (error) {
    log(`transcription: take the call's sound: ${messageOf(error)}`);
    if (isOver()) return;
    recording.state = earlier;
    recording.call = null;
    recording.heard = null;
    if (call) refused(call);
    try {
      await native.start(null);
    } catch (cause) {
      log(`transcription: restart capture: ${messageOf(cause)}`);
      if (!isOver()) lost();
      return;
    }
  }
  if (!isOver()) changed();
}
