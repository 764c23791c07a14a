/** Records in a browser: the sound of a tab that the user shares, and the microphone. */
import type {
  AudioCapture,
  CaptureChoice,
} from '../../../src/application/calls/browser/audio-capture.ts';
import {
  type AlignedChunk,
  TrackAligner,
} from '../../../src/application/calls/browser/track-aligner.ts';
import { Resampler } from '../../../src/application/calls/media/resampler.ts';
import { levelOf, pcm16FromFloat } from '../../../src/application/calls/media/samples.ts';
import { SAMPLE_RATE } from '../../../src/domain/calls/calls.ts';
import type { AudioChannel } from '../../../src/domain/calls/recording.ts';
import type { TranscriptionError } from '../../../src/domain/calls/transcription-errors.ts';
import { requestMicrophone, watchMicrophone } from './microphone-permission.ts';

/** A tenth of a second. */
const CHUNK_SAMPLES = 1600;
const MAX_LAG_CHUNKS = 5;
/** For the last block of the worklet. */
const TAIL_WAIT_MS = 2000;
const WORKLET = './capture-worklet.js';
const SILENCE = { me: 0, them: 0 };

/** Its message is the code that the user's text is found by. */
class CaptureError extends Error {
  override readonly name = 'CaptureError';
}

type OnChunk = Parameters<AudioCapture['start']>[0];

interface CapturedBlock {
  readonly me: Float32Array;
  readonly them: Float32Array;
  readonly final?: true;
}

interface Running {
  readonly context: AudioContext;
  readonly node: AudioWorkletNode;
  readonly streams: readonly MediaStream[];
  /** Settles when the last block was handed over. */
  readonly tail: Promise<void>;
}

export function createAudioCapture(): AudioCapture {
  let running: Running | null = null;
  let starting: AbortController | null = null;
  let levels: Readonly<Record<AudioChannel, number>> = SILENCE;
  let stopped: Promise<void> = Promise.resolve();

  return {
    start,
    levels: () => levels,
    stop,
    watchMicrophone,
    requestMicrophone,
  };

  async function start(onChunk: OnChunk, onEnded: () => void, choice: CaptureChoice = {}) {
    if (running || starting) return fail('already-recording');
    assertSupported(choice);
    const context = openContext();
    const abort = new AbortController();
    starting = abort;
    const { signal } = abort;
    const streams: MediaStream[] = [];
    try {
      const tab = choice.micOnly ? null : await shareTab(choice.tabOptional === true);
      if (tab) streams.push(tab);
      signal.throwIfAborted();
      const microphone = await openMicrophone();
      streams.push(microphone);
      signal.throwIfAborted();
      await context.audioWorklet.addModule(WORKLET);
      signal.throwIfAborted();
      const capture = connect(context, { tab, microphone, streams, onChunk });
      const ended = () => {
        if (running === capture) void stop().finally(onEnded);
      };
      for (const track of streams.flatMap(stream => stream.getAudioTracks())) {
        track.addEventListener('ended', ended, { once: true });
      }
      running = capture;
      await context.resume();
      signal.throwIfAborted();
      return { tab: tab !== null };
    } catch (error) {
      running = null;
      release(context, streams);
      throw error instanceof CaptureError
        ? error
        : new CaptureError('capture-failed', { cause: error });
    } finally {
      starting = null;
    }
  }

  function stop(): Promise<void> {
    starting?.abort();
    const capture = running;
    if (capture) {
      running = null;
      stopped = finish(capture);
    }
    return stopped;
  }

  async function finish({ context, node, streams, tail }: Running): Promise<void> {
    levels = SILENCE;
    node.port.postMessage('stop');
    const { promise: late, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(resolve, TAIL_WAIT_MS);
    await Promise.race([tail, late]);
    clearTimeout(timer);
    node.port.onmessage = null;
    node.disconnect();
    release(context, streams);
    levels = SILENCE;
  }

  function connect(
    context: AudioContext,
    {
      tab,
      microphone,
      streams,
      onChunk,
    }: {
      readonly tab: MediaStream | null;
      readonly microphone: MediaStream;
      readonly streams: readonly MediaStream[];
      readonly onChunk: OnChunk;
    },
  ): Running {
    const node = new AudioWorkletNode(context, 'tarn-capture', {
      numberOfInputs: 2,
      numberOfOutputs: 1,
      outputChannelCount: [1],
      channelCount: 1,
      channelCountMode: 'explicit',
      channelInterpretation: 'speakers',
    });
    const tail = Promise.withResolvers<void>();
    const me = new Resampler(context.sampleRate, SAMPLE_RATE);
    const them = tab && new Resampler(context.sampleRate, SAMPLE_RATE);
    const aligner = new TrackAligner(CHUNK_SAMPLES, MAX_LAG_CHUNKS);
    /** A recording without a tab has a silent other side. */
    const align = (mine: Float32Array, theirs: Float32Array | undefined) => {
      aligner.push('me', mine);
      aligner.push('them', theirs ?? new Float32Array(mine.length));
    };
    const emit = (chunks: readonly AlignedChunk[]) => {
      for (const chunk of chunks) {
        levels = { me: levelOf(chunk.me), them: levelOf(chunk.them) };
        onChunk('me', bytesOf(chunk.me));
        onChunk('them', bytesOf(chunk.them));
      }
    };
    node.port.onmessage = ({ data }: MessageEvent<CapturedBlock>) => {
      align(me.process(data.me), them?.process(data.them));
      if (!data.final) {
        emit(aligner.take());
        return;
      }
      align(me.flush(), them?.flush());
      emit(aligner.rest());
      tail.resolve();
    };
    context.createMediaStreamSource(microphone).connect(node, 0, 0);
    if (tab) context.createMediaStreamSource(tab).connect(node, 0, 1);
    node.connect(context.destination);
    return { context, node, streams, tail: tail.promise };
  }
}

function assertSupported({ micOnly, tabOptional }: CaptureChoice): void {
  const devices: Partial<MediaDevices> | undefined = navigator.mediaDevices;
  const canShare = micOnly || tabOptional || devices?.getDisplayMedia;
  if (!canShare || !devices?.getUserMedia || !('AudioWorkletNode' in globalThis)) {
    fail('unsupported');
  }
}

/** Browsers allow a page only so many. */
function openContext(): AudioContext {
  try {
    return new AudioContext();
  } catch {
    return fail('capture-failed');
  }
}

/** Null where the user shares none, and need not. */
async function shareTab(optional: boolean): Promise<MediaStream | null> {
  const stream = await chooseTab().catch(error =>
    optional ? null : refuse(error, 'capture-failed'),
  );
  // A picture is what browsers insist on, and nobody looks at it.
  for (const track of stream?.getVideoTracks() ?? []) track.stop();
  if (stream && stream.getAudioTracks().length > 0) return stream;
  return optional ? null : fail('no-tab-audio');
}

async function chooseTab(): Promise<MediaStream> {
  const wish = {
    video: true,
    audio: { suppressLocalAudioPlayback: false },
    preferCurrentTab: false,
    selfBrowserSurface: 'exclude',
    systemAudio: 'include',
  };
  return navigator.mediaDevices.getDisplayMedia(wish as DisplayMediaStreamOptions);
}

async function openMicrophone(): Promise<MediaStream> {
  const audio = { echoCancellation: true, noiseSuppression: true };
  const stream = await navigator.mediaDevices
    .getUserMedia({ audio })
    .catch(error => refuse(error, 'no-microphone'));
  return stream.getAudioTracks().length > 0 ? stream : fail('no-microphone');
}

function refuse(error: unknown, otherwise: TranscriptionError): never {
  const isRefusal =
    error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name);
  return fail(isRefusal ? 'denied' : otherwise);
}

function fail(code: TranscriptionError): never {
  throw new CaptureError(code);
}

function release(context: AudioContext, streams: readonly MediaStream[]): void {
  for (const track of streams.flatMap(stream => stream.getTracks())) track.stop();
  context.close().catch(() => {});
}

function bytesOf(samples: Float32Array): Uint8Array {
  return new Uint8Array(pcm16FromFloat(samples).buffer);
}
