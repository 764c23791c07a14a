/** A transcription service in the place of this computer's own models. */
import type { HardwareVerdict } from '../../../../domain/calls/local-engine.ts';
import { isLoopbackHostname } from '../../../../shared/loopback.ts';
import type { LocalSpeech, SpeechModels } from '../service/service-parts.ts';
import type { CallStore } from '../store/call-store.ts';
import type { RemoteEngine } from './remote-engine.ts';

export const SERVICE_HARDWARE: HardwareVerdict = {
  level: 'ok',
  reasons: [],
  memoryGb: 0,
  cores: 0,
  arch: 'server',
  appleSilicon: false,
  avx2: null,
  rtf: null,
};

export const providedModels: SpeechModels = {
  state: () => ({ status: 'provided' }),
  root: () => '',
  usable: () => true,
  needsCheck: () => false,
  distrust() {},
  async install() {},
  pause() {},
  dispose() {},
};

/** The job of each call is kept with the call, so that a restart goes on waiting for it. */
export function serviceSpeech(
  engine: Pick<RemoteEngine, 'transcribe' | 'cancel'>,
  store: CallStore,
): LocalSpeech {
  return {
    async transcribe({ id, file }, onProgress, signal) {
      const { jobId, attempt } = store.remoteJob(id);
      const forget = () => store.setRemoteJob(id, { jobId: null, attempt }, false);
      try {
        const result = await engine.transcribe({
          key: `${id}:${attempt}`,
          file,
          jobId,
          signal,
          onJob: known => store.setRemoteJob(id, { jobId: known, attempt }),
          onProgress,
        });
        forget();
        return result;
      } catch (error) {
        if (!signal.aborted) forget();
        throw error;
      }
    },
    /** Under the old key the service would answer what it has already failed at. */
    again(id) {
      const { attempt } = store.remoteJob(id);
      store.setRemoteJob(id, { jobId: null, attempt: attempt + 1 }, false);
    },
    forget(id) {
      const { jobId } = store.remoteJob(id);
      if (jobId !== null) void engine.cancel(jobId);
    },
  };
}

/** Recordings and the user's key go there: only over TLS, or to this computer. */
export function serviceUrlAllowed(address: string, packaged: boolean): boolean {
  const url = URL.parse(address);
  if (url?.protocol === 'https:') return true;
  if (url?.protocol !== 'http:') return false;
  return !packaged || isLoopbackHostname(url.hostname) || url.hostname.endsWith('.localhost');
}
