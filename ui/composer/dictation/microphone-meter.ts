/** How loud the microphone is at the moment. */
import { dictationLevel } from '../../../src/application/composer/dictation-sound.ts';

const BLOCK = 1024;

export interface MicrophoneMeter {
  /** From 0 to 1; 0 until the microphone is there. */
  level(): number;
  close(): void;
}

export function measureMicrophone(refused: (error: unknown) => void): MicrophoneMeter {
  const samples = new Float32Array(BLOCK);
  let closed = false;
  let stream: MediaStream | undefined;
  let context: AudioContext | undefined;
  let analyser: AnalyserNode | undefined;

  function close(): void {
    closed = true;
    for (const track of stream?.getTracks() ?? []) track.stop();
    void context?.close();
    stream = context = analyser = undefined;
  }

  async function open(): Promise<void> {
    stream = await navigator.mediaDevices.getUserMedia({
      audio: { echoCancellation: true, noiseSuppression: true },
    });
    // The user may have finished before the microphone was there.
    if (closed) return close();
    context = new AudioContext();
    analyser = context.createAnalyser();
    analyser.fftSize = BLOCK;
    context.createMediaStreamSource(stream).connect(analyser);
  }

  open().catch(error => {
    if (closed) return;
    close();
    refused(error);
  });

  return {
    level() {
      analyser?.getFloatTimeDomainData(samples);
      return analyser ? dictationLevel(samples) : 0;
    },
    close,
  };
}
