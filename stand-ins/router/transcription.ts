/** Hears two people who take turns, whatever the recording holds; only its length is taken from it. */
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import { HttpFailure } from './http-failure.ts';
import { isTranscriptionModel } from './models.ts';
import type { Exchange } from './router-state.ts';

/** Of a mono WAV with 16-bit samples at 16 kHz. */
const BYTES_A_SECOND = 32_000;
const PHRASE_SECONDS = 4;
const PHRASES = ['Good morning, can you hear me?', 'Yes, very well. Shall we begin?'];

export async function transcribe({ state, request, body, response }: Exchange): Promise<void> {
  const type = request.headers['content-type'] ?? '';
  const form = await new Response(body, { headers: { 'content-type': type } })
    .formData()
    .catch(() => null);
  const audio = form?.get('file');
  if (!form || !(audio instanceof File)) {
    throw new HttpFailure({ refuse: 400, message: 'The form holds no audio file' });
  }
  const model = (await state.offer()).find(({ id }) => id === form.get('model'));
  if (!model || !isTranscriptionModel(model)) {
    throw new HttpFailure({ refuse: 404, message: 'No such transcription model' });
  }
  const duration = Math.max(1, await secondsOf(audio));
  const segments = Array.from({ length: Math.ceil(duration / PHRASE_SECONDS) }, (_, index) => ({
    id: index,
    start: index * PHRASE_SECONDS,
    end: Math.min(duration, (index + 1) * PHRASE_SECONDS),
    text: PHRASES[index % PHRASES.length] ?? '',
    speaker: `speaker_${index % PHRASES.length}`,
  }));
  const words = segments.flatMap(({ start, end, text }) => {
    const spoken = text.split(' ');
    const length = (end - start) / spoken.length;
    return spoken.map((word, at) => ({
      word,
      start: start + at * length,
      end: start + (at + 1) * length,
    }));
  });
  const text = segments.map(segment => segment.text).join(' ');
  writeJson(response, 200, { text, language: 'english', duration, segments, words });
}

/** The last page of an Ogg Opus file tells its length, in 48 kHz. */
async function secondsOf(audio: File): Promise<number> {
  const bytes = Buffer.from(await audio.arrayBuffer());
  if (bytes.toString('latin1', 0, 4) !== 'OggS') return bytes.length / BYTES_A_SECOND;
  return Number(bytes.readBigInt64LE(bytes.lastIndexOf('OggS') + 6)) / 48_000;
}
