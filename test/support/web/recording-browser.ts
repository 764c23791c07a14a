/** A browser whose microphone and shared tab each give a tone of their own. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { wavHeader } from '../../../src/main/services/calls/audio/call-wav.ts';
import { findBrowserProgram } from '../../../src/shell/system/browser-program.ts';
import { PATIENCE_MS } from '../patience.ts';
import { temporaryFolder } from '../temporary-folder.ts';

const SAMPLE_RATE = 48_000;
const TAB = 'The meeting';

interface Tones {
  readonly microphone: number;
  readonly tab: number;
}

export async function openRecordingBrowser({ microphone, tab }: Tones): Promise<Page> {
  const file = join(temporaryFolder(), 'microphone.wav');
  writeFileSync(file, spokenTone(microphone));
  const { env } = process;
  const browser = await chromium.launch({
    executablePath: findBrowserProgram({ os: 'linux', env, setting: env.TARN_BROWSER }),
    ignoreDefaultArgs: ['--mute-audio'],
    args: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${file}`,
      '--auto-accept-camera-and-microphone-capture',
      `--auto-select-tab-capture-source-by-title=${TAB}`,
      '--autoplay-policy=no-user-gesture-required',
    ],
  });
  onTestFinished(() => browser.close());
  const context = await browser.newContext({ ignoreHTTPSErrors: true });
  context.setDefaultTimeout(PATIENCE_MS);
  const meeting = await context.newPage();
  await meeting.setContent(`<title>${TAB}</title><script>
    const sound = new AudioContext();
    const voice = new OscillatorNode(sound, { frequency: ${tab} });
    voice.connect(sound.destination);
    voice.start();
  </script>`);
  return context.newPage();
}

/** In syllables: browsers take an even tone for noise, and silence it. */
function spokenTone(hertz: number): Buffer {
  const samples = Int16Array.from({ length: 4 * SAMPLE_RATE }, (_, at) => {
    const isSpoken = Math.floor((at / SAMPLE_RATE) * 4) % 2 === 0;
    return isSpoken ? 12_000 * Math.sin((2 * Math.PI * hertz * at) / SAMPLE_RATE) : 0;
  });
  return Buffer.concat([
    wavHeader(samples.byteLength, 1, SAMPLE_RATE),
    new Uint8Array(samples.buffer),
  ]);
}
