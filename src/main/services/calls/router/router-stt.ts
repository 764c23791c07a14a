/** Has the router's speech-to-text transcribe a call, each side in a request of its own. */
import { openAsBlob } from 'node:fs';
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { TranscriptResult, TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { splitToMonoFiles } from '../audio/split-tracks.ts';
import { callLanguage } from '../speech/words/languages.ts';
import { TRACKS_PREFIX } from '../store/call-folders.ts';
import { phrasesOfDiarized, phrasesOfVerbose } from './answered-phrases.ts';

export const ROUTER_STT_TIMEOUT_MS = 30 * 60_000;
/** The most that the router takes at once. A larger track goes compressed. */
export const ROUTER_STT_TRACK_MAX_BYTES = 25 * 1024 * 1024;
const STALE_TRACKS_MS = 2 * 3600 * 1000;
const PATIENT = { recursive: true, force: true, maxRetries: 3, retryDelay: 100 } as const;

type Answer = Readonly<Record<string, unknown>>;

export interface RouterSttOptions {
  readonly model: string;
  /** The model tells speakers apart. */
  readonly diarization: boolean;
  /** Writes the WAV as Ogg Opus. */
  readonly encodeTrack: (file: string, out: string, signal: AbortSignal) => Promise<unknown>;
  readonly post: (form: FormData, signal: AbortSignal) => Promise<Answer>;
}

export class RouterStt {
  readonly #options: RouterSttOptions;

  constructor(options: RouterSttOptions) {
    this.#options = options;
  }

  async transcribe(file: string, signal: AbortSignal): Promise<TranscriptResult> {
    signal.throwIfAborted();
    const folder = dirname(file);
    await removeTrackFolders(folder, STALE_TRACKS_MS);
    const tracks = await mkdtemp(join(folder, TRACKS_PREFIX));
    try {
      const { me, them, seconds } = await splitToMonoFiles(file, tracks, signal);
      const mine = me === null ? [] : phrasesOfVerbose(await this.#request(me, signal), 'me');
      const answer = them === null ? null : await this.#request(them, signal);
      const theirs = this.#options.diarization
        ? phrasesOfDiarized(answer)
        : phrasesOfVerbose(answer, 's1');
      const segments = [...mine, ...theirs]
        .sort((a, b) => a.start - b.start)
        .map((phrase, index) => ({ id: `seg-${index + 1}`, ...phrase }));
      return {
        segments,
        speakers: speakersOf(segments),
        language: callLanguage(segments),
        durationSec: seconds,
      };
    } finally {
      // What is still busy goes with the next transcription, or at the next start.
      await rm(tracks, PATIENT).catch(() => {});
    }
  }

  async #request(track: string, signal: AbortSignal): Promise<Answer> {
    signal.throwIfAborted();
    const { encodeTrack, model, post } = this.#options;
    let sent = { file: track, name: 'audio.wav', type: 'audio/wav' };
    if ((await stat(track)).size > ROUTER_STT_TRACK_MAX_BYTES) {
      sent = { file: track.replace(/\.wav$/, '.ogg'), name: 'audio.ogg', type: 'audio/ogg' };
      await encodeTrack(track, sent.file, signal);
      if ((await stat(sent.file)).size > ROUTER_STT_TRACK_MAX_BYTES) fail('remote-too-large');
    }
    const form = new FormData();
    form.append('model', model);
    // It is read from the disk while it is sent.
    form.append('file', await openAsBlob(sent.file, { type: sent.type }), sent.name);
    form.append('response_format', 'verbose_json');
    form.append('timestamp_granularities[]', 'word');
    form.append('timestamp_granularities[]', 'segment');
    signal.throwIfAborted();
    const answer = await post(form, signal);
    if (typeof answer.text !== 'string' && !Array.isArray(answer.segments)) fail('server-failed');
    return answer;
  }
}

/** The user is always there, and those of the other side that said something. */
function speakersOf(segments: readonly TranscriptSegment[]) {
  const others = new Set(segments.map(({ speaker }) => speaker));
  others.delete('me');
  const ids = [...others].sort((a, b) => Number(a.slice(1)) - Number(b.slice(1)));
  return ['me', ...ids].map(id => ({ id, name: null }));
}

/** Only old ones: another transcription may be at work in its own. */
async function removeTrackFolders(folder: string, ageMs: number): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    if (!name.startsWith(TRACKS_PREFIX)) continue;
    const path = join(folder, name);
    const changed = await stat(path).catch(() => null);
    if (changed && Date.now() - changed.mtimeMs > ageMs) await rm(path, PATIENT).catch(() => {});
  }
}

function fail(reason: TranscriptionError): never {
  throw new Error(reason);
}
