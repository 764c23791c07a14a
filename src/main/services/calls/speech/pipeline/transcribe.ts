/** Turns the sound of a call into a transcript, with the models of this computer. */
import { setImmediate as yieldToEvents } from 'node:timers/promises';
import type { AudioChannel } from '../../../../../domain/calls/recording.ts';
import type {
  TranscriptionStage,
  TranscriptResult,
  TranscriptSegment,
} from '../../../../../domain/calls/transcript.ts';
import type { CallAudio } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { echoRanges, echoSeconds, envelope } from '../echo/echo-ranges.ts';
import type { SpeechEngine, Stretch } from '../engine/speech-engine.ts';
import {
  callLanguage,
  MIN_LANGUAGE_SECONDS,
  pickRecognizer,
  smoothLanguages,
} from '../words/languages.ts';
import { joinWords, tokensToWords } from '../words/transcript-words.ts';
import { diarize } from './diarize.ts';
import { roomSpeakers, type SpokenPiece } from './room-speakers.ts';
import { splitBySpeaker } from './split-by-speaker.ts';

const CHUNK = 60 * SAMPLE_RATE;
/** With so much of it an echo, a phrase isn't the user's. */
export const ECHO_SHARE = 0.5;

/** The fraction is that of the whole work. */
export type OnProgress = (stage: TranscriptionStage, fraction: number) => void;

interface Phrase extends SpokenPiece {
  readonly language: string | null;
  readonly track: AudioChannel;
}

export async function transcribe(
  audio: CallAudio,
  engine: SpeechEngine,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<TranscriptResult> {
  /** Also lets what was told leave this process, and an end arrive. */
  const report = async (stage: TranscriptionStage, fraction: number) => {
    onProgress(stage, fraction);
    await yieldToEvents();
    signal?.throwIfAborted();
  };
  const hear = (channel: AudioChannel, from: number) => {
    const share = (done: number) => onProgress('speech', from + 0.04 * done);
    return engine.speech(blocksOf(audio, channel, share));
  };
  const samplesOf = ({ track, start, end }: Phrase) =>
    audio.samples(track, start * SAMPLE_RATE, end * SAMPLE_RATE);

  await report('speech', 0.02);
  const heard = hear('me', 0.02);
  await report('speech', 0.06);
  const theirs = hear('them', 0.06);
  await report('speech', 0.1);
  const mine = withoutEcho(audio, heard, theirs);

  await report('speakers', 0.1);
  const othersDone = mine.length > 0 ? 0.2 : 0.3;
  const separate = (from: number, to: number) => ({
    engine,
    onProgress: (done: number) => report('speakers', from + (to - from) * done),
  });
  const others = await otherSide(audio, theirs, separate(0.1, othersDone));
  const roomBegins = theirs.length > 0 ? othersDone : 0.1;
  const room = await roomSpeakers(audio, mine, separate(roomBegins, 0.3));
  const phrases = [...onTrack('me', room), ...onTrack('them', others)].toSorted(
    (a, b) => a.start - b.start,
  );

  await report('language', 0.3);
  const identified: Phrase[] = [];
  for (const phrase of phrases) {
    const isLong = phrase.end - phrase.start >= MIN_LANGUAGE_SECONDS;
    const language = isLong ? engine.language(samplesOf(phrase)) : null;
    identified.push({ ...phrase, language });
    await report('language', 0.3 + (0.1 * identified.length) / phrases.length);
  }

  await report('recognize', 0.4);
  const segments: TranscriptSegment[] = [];
  const total = phrases.reduce((sum, { start, end }) => sum + end - start, 0);
  let done = 0;
  for (const phrase of smoothLanguages(identified)) {
    const segment = readPhrase(phrase, samplesOf(phrase), engine);
    if (segment) segments.push({ id: `seg-${segments.length + 1}`, ...segment });
    done += phrase.end - phrase.start;
    await report('recognize', Math.min(1, 0.4 + (0.6 * done) / total));
  }

  return {
    segments,
    speakers: speakersOf(segments, room, others),
    language: callLanguage(segments),
    durationSec: audio.frames / SAMPLE_RATE,
  };
}

/** Leaves out what the microphone only heard from the loudspeakers. */
function withoutEcho(
  audio: CallAudio,
  mine: readonly Stretch[],
  theirs: readonly Stretch[],
): readonly Stretch[] {
  if (mine.length === 0 || theirs.length === 0) return mine;
  const ranges = echoRanges(trackEnvelope(audio, 'me'), trackEnvelope(audio, 'them'));
  return mine.filter(
    ({ start, end }) => echoSeconds(ranges, start, end) < ECHO_SHARE * (end - start),
  );
}

/** The pieces of the other side's speakers, who are numbered in the order in which they speak. */
async function otherSide(
  audio: CallAudio,
  speech: readonly Stretch[],
  options: Parameters<typeof diarize>[2],
): Promise<SpokenPiece[]> {
  if (speech.length === 0) return [];
  const turns = await diarize(audio, speech, options);
  const pieces = speech
    .flatMap(stretch => splitBySpeaker(stretch, turns))
    .toSorted((a, b) => a.start - b.start);
  const order = [...new Set(pieces.map(({ speaker }) => speaker))];
  return pieces.map(piece => ({ ...piece, speaker: `s${order.indexOf(piece.speaker) + 1}` }));
}

function onTrack(track: AudioChannel, pieces: readonly SpokenPiece[]): Phrase[] {
  return pieces.map(piece => ({ ...piece, track, language: null }));
}

/** Null for a phrase without any words. */
function readPhrase(
  { speaker, start, end, language }: Phrase,
  samples: Float32Array,
  engine: SpeechEngine,
): Omit<TranscriptSegment, 'id'> | null {
  const recognizer = pickRecognizer(language);
  const recognized = engine.recognize(recognizer, samples);
  const words = tokensToWords(recognized.tokens, recognized.timestamps, start, end);
  const text = joinWords(words) || recognized.text.trim();
  if (text === '') return null;
  return {
    speaker,
    start: toMilliseconds(start),
    end: toMilliseconds(end),
    text,
    words: words.map(word => ({
      text: word.text,
      start: toMilliseconds(word.start),
      end: toMilliseconds(word.end),
    })),
    language: recognizer === 'gigaam' ? 'ru' : language,
  };
}

function speakersOf(
  segments: readonly TranscriptSegment[],
  room: readonly SpokenPiece[],
  others: readonly SpokenPiece[],
) {
  const heard = new Set(segments.map(({ speaker }) => speaker));
  const known = new Set([...room, ...others].map(({ speaker }) => speaker));
  known.delete('me');
  const ids = ['me', ...[...known].filter(id => heard.has(id))];
  return ids.map(id => ({ id, name: null }));
}

function trackEnvelope(audio: CallAudio, channel: AudioChannel): number[] {
  const levels: number[] = [];
  for (let from = 0; from < audio.frames; from += CHUNK) {
    levels.push(...envelope(audio.pcm(channel, from, from + CHUNK), SAMPLE_RATE));
  }
  return levels;
}

/** `onRead` gets the share of the track that was used. */
function* blocksOf(
  audio: CallAudio,
  channel: AudioChannel,
  onRead: (share: number) => void,
): Generator<Float32Array> {
  for (let from = 0; from < audio.frames; from += CHUNK) {
    yield audio.samples(channel, from, from + CHUNK);
    onRead(Math.min(1, (from + CHUNK) / audio.frames));
  }
}

function toMilliseconds(seconds: number): number {
  return Math.round(seconds * 1000) / 1000;
}
