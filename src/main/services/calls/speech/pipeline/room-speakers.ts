/** Tells the user from others in the same room, whom the microphone hears too. */
import type { AudioChannel } from '../../../../../domain/calls/recording.ts';
import type { CallAudio } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { Stretch, Turn } from '../engine/speech-engine.ts';
import { type DiarizeOptions, diarize } from './diarize.ts';
import { splitBySpeaker } from './split-by-speaker.ts';
import { cosine, SAME_VOICE_SIMILARITY, voiceOf } from './voiceprints.ts';

/** With less than this nothing can be told. */
const MIN_ROOM_SPEECH_SECONDS = 20;
const MIN_ROOM_VOICE_SECONDS = 5;
/** Without prints, whoever sits farther away counts as another. */
const ROOM_LEVEL_GAP_DB = 4;
const FULL_SCALE = 32_768;

export interface SpokenPiece extends Stretch {
  /** "me", or "r" and a number. */
  readonly speaker: string;
}

interface RoomVoice {
  readonly speaker: number;
  readonly pieces: readonly Turn[];
  readonly seconds: number;
  readonly level: number;
}

/** `speech`: where the microphone hears somebody who isn't the other side. */
export async function roomSpeakers(
  audio: CallAudio,
  speech: readonly Stretch[],
  options: DiarizeOptions,
): Promise<SpokenPiece[]> {
  const allMine = speech.map(({ start, end }) => ({ start, end, speaker: 'me' }));
  if (secondsOf(speech) < MIN_ROOM_SPEECH_SECONDS) return allMine;
  const turns = await diarize(microphoneAsThem(audio), speech, options);
  const pieces = speech
    .flatMap(stretch => splitBySpeaker(stretch, turns))
    .toSorted((a, b) => a.start - b.start);
  const voices = [...Map.groupBy(pieces, ({ speaker }) => speaker)].map(([speaker, own]) => ({
    speaker,
    pieces: own,
    seconds: secondsOf(own),
    level: levelDb(audio, own),
  }));
  if (voices.length < 2) return allMine;
  return label(pieces, othersAmong(audio, voices, options));
}

/** Gives the numbers of those who aren't the user: the user is who speaks loudest and longest. */
function othersAmong(
  audio: CallAudio,
  voices: readonly RoomVoice[],
  { engine }: DiarizeOptions,
): Set<number> {
  const score = ({ seconds, level }: RoomVoice) => seconds * 10 ** (level / 20);
  const user = voices.reduce((best, voice) => (score(voice) > score(best) ? voice : best));
  const printOf = ({ pieces }: RoomVoice) => voiceOf(audio, 'me', pieces, engine).print;
  const userPrint = printOf(user);
  const isUser = (voice: RoomVoice) => {
    if (voice === user) return true;
    if (voice.seconds < MIN_ROOM_VOICE_SECONDS) return true;
    const print = userPrint && printOf(voice);
    if (print) return cosine(userPrint, print) >= SAME_VOICE_SIMILARITY;
    return user.level - voice.level < ROOM_LEVEL_GAP_DB;
  };
  return new Set(voices.filter(voice => !isUser(voice)).map(({ speaker }) => speaker));
}

/** Numbers the others in the order in which they speak, and joins what belongs together. */
function label(pieces: readonly Turn[], others: ReadonlySet<number>): SpokenPiece[] {
  const names = new Map<number, string>();
  const labelled: SpokenPiece[] = [];
  for (const { start, end, speaker: number } of pieces) {
    if (others.has(number) && !names.has(number)) names.set(number, `r${names.size + 1}`);
    const speaker = names.get(number) ?? 'me';
    const last = labelled.at(-1);
    if (last?.speaker === speaker && start - last.end < 1e-6) {
      labelled[labelled.length - 1] = { ...last, end };
    } else {
      labelled.push({ start, end, speaker });
    }
  }
  return labelled;
}

/** How loud the microphone is in these pieces; 0 is the loudest. */
function levelDb(audio: CallAudio, pieces: readonly Stretch[]): number {
  let sum = 0;
  let count = 0;
  for (const { start, end } of pieces) {
    const samples = audio.pcm('me', start * SAMPLE_RATE, end * SAMPLE_RATE);
    for (const sample of samples) sum += (sample / FULL_SCALE) ** 2;
    count += samples.length;
  }
  return count === 0 ? -120 : 10 * Math.log10(sum / count + 1e-12);
}

/** Has the other side's speakers told apart on the microphone. */
function microphoneAsThem(audio: CallAudio): CallAudio {
  const other = (channel: AudioChannel) => (channel === 'me' ? 'them' : 'me');
  return {
    frames: audio.frames,
    pcm: (channel, from, to) => audio.pcm(other(channel), from, to),
    samples: (channel, from, to) => audio.samples(other(channel), from, to),
  };
}

function secondsOf(stretches: readonly Stretch[]): number {
  return stretches.reduce((sum, { start, end }) => sum + end - start, 0);
}
