/** How calls are recorded on this computer. */
import type { CallCapture } from '../../services/calls/capture/call-capture.ts';
import { noCapture } from '../../services/calls/capture/call-capture.ts';
import { LinuxCapture } from '../../services/calls/capture/linux/linux-capture.ts';
import { tarnAudioPath } from '../../services/calls/capture/native/helper-path.ts';
import { NativeCapture } from '../../services/calls/capture/native/native-capture.ts';
import {
  RecordingController,
  type RecordingControllerOptions,
} from '../../services/calls/recording/recording-controller.ts';
import { RecordingNotifier } from '../../services/calls/recording/recording-notifier.ts';
import type {
  CallRecording,
  RecordingOptions,
} from '../../services/calls/service/service-parts.ts';
import { log } from '../../services/log/log.ts';
import type { Profile } from '../open-profile.ts';

type Platform = Profile['platform'];

export function captureFor(
  platform: Pick<Platform, 'os' | 'packaged' | 'appPath' | 'resourcesPath' | 'localExecution'>,
): CallCapture {
  if (!platform.localExecution) return noCapture;
  if (platform.os === 'linux') return new LinuxCapture({ log });
  const helper = tarnAudioPath({ ...platform, platform: platform.os });
  if (helper) return new NativeCapture({ helper, log });
  log('transcription: tarn-audio is missing; capture unavailable');
  return noCapture;
}

/** What the service needs to build its recording. `startDraft` shows phrases meanwhile. */
export function recordingWith(
  { platform, settings }: Pick<Profile, 'platform' | 'settings'>,
  capture: CallCapture,
  more: Pick<RecordingControllerOptions, 'startDraft'> = {},
): (options: RecordingOptions) => CallRecording {
  const language = () => settings.language();
  const notifier = new RecordingNotifier({
    notifications: platform.notifications,
    language,
    quiet: () => settings.quietNotifications || settings.doc.notificationSound === false,
    showWindow: () => platform.showWindow(),
    log,
  });
  return options =>
    new RecordingController({
      ...options,
      ...more,
      capture,
      notifier,
      language,
      os: platform.os,
      detect: platform.localExecution,
      keepAwake: () => platform.blockSuspension(),
    });
}
