import {
  closeSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readdirSync,
  utimesSync,
  writeSync,
} from 'node:fs';
import { truncate, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { FRAME_BYTES, SAMPLE_RATE, WAV_HEADER_BYTES, wavHeader } from '../audio/call-wav.ts';
import { ROUTER_STT_TRACK_MAX_BYTES, RouterStt } from './router-stt.ts';

const noAbort = new AbortController().signal;

/** A call in which only these sides make a sound, at its very end. */
function recording(minutes: number, sides: readonly [number, number]): string {
  const file = join(temporaryFolder(), 'audio.wav');
  const fd = openSync(file, 'w');
  const bytes = minutes * 60 * SAMPLE_RATE * FRAME_BYTES;
  writeSync(fd, wavHeader(bytes));
  ftruncateSync(fd, WAV_HEADER_BYTES + bytes);
  const end = new Uint8Array(Int16Array.from(sides, side => side * 1000).buffer);
  writeSync(fd, end, 0, FRAME_BYTES, WAV_HEADER_BYTES + bytes - FRAME_BYTES);
  closeSync(fd);
  return file;
}

function service(encodedBytes = 10) {
  const sent: string[] = [];
  const speech = new RouterStt({
    model: 'listener',
    diarization: true,
    async encodeTrack(_, out) {
      await writeFile(out, '');
      await truncate(out, encodedBytes);
    },
    async post(form) {
      const file = form.get('file');
      if (file instanceof File) sent.push(`${form.get('model')}: ${file.name}, ${file.type}`);
      return { segments: [{ start: 1, end: 2, text: `Phrase ${sent.length}` }], language: 'en' };
    },
  });
  return { speech, sent };
}

test.each<[number, readonly [number, number], readonly string[], readonly string[]]>([
  [1, [0, 0], [], []],
  [13, [1, 0], ['listener: audio.wav, audio/wav'], ['me: Phrase 1']],
  [14, [0, 1], ['listener: audio.ogg, audio/ogg'], ['s1: Phrase 1']],
  [
    1,
    [1, 1],
    ['listener: audio.wav, audio/wav', 'listener: audio.wav, audio/wav'],
    ['me: Phrase 1', 's1: Phrase 2'],
  ],
])(
  'of %i minutes with %j as its sides, only what sounds is sent',
  async (minutes, sides, sent, said) => {
    const file = recording(minutes, sides);
    const router = service();
    const { segments, speakers, durationSec } = await router.speech.transcribe(file, noAbort);
    expect(router.sent).toEqual(sent);
    expect(segments.map(({ speaker, text }) => `${speaker}: ${text}`)).toEqual(said);
    expect([speakers[0]?.id, durationSec]).toEqual(['me', minutes * 60]);
    expect(readdirSync(dirname(file))).toEqual(['audio.wav']);
  },
);

test('a side that stays too large is refused, and only old leftovers go', async () => {
  const file = recording(14, [0, 1]);
  const folders = ['.tracks-old', '.tracks-new'].map(name => join(dirname(file), name));
  for (const folder of folders) mkdirSync(folder);
  utimesSync(folders[0] ?? '', 1, 1);
  const { speech, sent } = service(ROUTER_STT_TRACK_MAX_BYTES + 1);
  await expect(speech.transcribe(file, noAbort)).rejects.toThrow('remote-too-large');
  expect(sent).toEqual([]);
  expect(readdirSync(dirname(file)).sort()).toEqual(['.tracks-new', 'audio.wav']);
});
