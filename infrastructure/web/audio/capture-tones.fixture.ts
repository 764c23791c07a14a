/** Records two tones in place of a microphone and a shared tab. */
import { createAudioCapture } from './create-audio-capture.ts';

const ME_HERTZ = 500;
const THEM_HERTZ = 1000;

const opened: MediaStreamTrack[] = [];
const capture = createAudioCapture();
const heard = { me: [] as number[], them: [] as number[], ends: 0 };
let answerShare = () => {};

Object.defineProperty(navigator, 'mediaDevices', {
  value: {
    getUserMedia: async () => tone(ME_HERTZ),
    getDisplayMedia: async () => {
      await new Promise<void>(resolve => {
        answerShare = resolve;
      });
      return tone(THEM_HERTZ);
    },
  },
});

Object.assign(window, {
  /** The page of a test has no files beside it. */
  serveWorklet(source: string) {
    const url = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }));
    const { addModule } = AudioWorklet.prototype;
    AudioWorklet.prototype.addModule = function () {
      return addModule.call(this, url);
    };
  },
  start: () =>
    capture
      .start(
        (channel, pcm) => heard[channel].push(...new Int16Array(pcm.buffer)),
        () => {
          heard.ends += 1;
        },
      )
      .then(
        ({ tab }) => `tab: ${tab}`,
        (error: Error) => error.message,
      ),
  shareTab: () => answerShare(),
  stop: () => capture.stop(),
  /** As the browser tells when the user ends it there. */
  unshareTab() {
    const [tab] = opened;
    tab?.stop();
    tab?.dispatchEvent(new Event('ended'));
  },
  heard: () => ({
    lengths: [heard.me.length, heard.them.length],
    hertz: [hertzOf(heard.me), hertzOf(heard.them)],
    ends: heard.ends,
    open: opened.filter(({ readyState }) => readyState === 'live').length,
  }),
});

function tone(hertz: number): MediaStream {
  const context = new AudioContext();
  const source = new OscillatorNode(context, { frequency: hertz });
  const { stream } = source.connect(context.createMediaStreamDestination()) as ReturnType<
    AudioContext['createMediaStreamDestination']
  >;
  source.start();
  opened.push(...stream.getTracks());
  return stream;
}

/** By the most usual length of a wave: a busy machine leaves gaps in the sound. */
function hertzOf(samples: readonly number[]): number {
  const turns = samples.flatMap((sample, at) =>
    sample < 0 !== (samples[at - 1] ?? 0) < 0 ? [at] : [],
  );
  const lengths = turns.slice(1).map((turn, at) => turn - (turns[at] ?? 0));
  const middle = lengths.sort((a, b) => a - b)[lengths.length >> 1] ?? 0;
  return 8000 / middle;
}
