/** What the speakers of a call are called, with and without a name of their own. */
import { onOneLine } from '../../shared/plain-text.ts';
import { DEFAULT_SPEAKER_NAMES } from './calls.ts';
import type { CallSpeaker } from './transcript.ts';

type Language = keyof typeof DEFAULT_SPEAKER_NAMES;
type Speakers = readonly CallSpeaker[];

export type SpeakerOrdinal =
  { readonly kind: 'me' } | { readonly kind: 'room' | 'other'; readonly n: number };

/** Gives the name under which a speaker is shown. */
export function speakerLabel(speakers: Speakers, language: Language): (id: string) => string {
  return id => {
    const name = speakers.find(speaker => speaker.id === id)?.name?.trim();
    return name || defaultSpeakerName(speakers, id, language);
  };
}

function defaultSpeakerName(speakers: Speakers, id: string, language: Language): string {
  const ordinal = speakerOrdinal(speakers, id);
  const names = DEFAULT_SPEAKER_NAMES[language];
  return ordinal.kind === 'me' ? names.me : `${names[ordinal.kind]} ${ordinal.n}`;
}

export function speakerOrdinal(speakers: Speakers, id: string): SpeakerOrdinal {
  if (id === 'me') return { kind: 'me' };
  const inRoom = /^r(\d+)$/.exec(id)?.[1];
  if (inRoom !== undefined) return { kind: 'room', n: Number(inRoom) };
  return { kind: 'other', n: defaultSpeakerIndex(speakers, id) };
}

/** Also picks the speaker's colour. */
export function defaultSpeakerIndex(speakers: Speakers, id: string): number {
  if (id === 'me') return 0;
  const own = /^s(\d+)$/.exec(id)?.[1];
  if (own !== undefined) return Number(own);
  const others = speakers.filter(speaker => speaker.id !== 'me');
  const place = others.findIndex(speaker => speaker.id === id);
  return (place < 0 ? others.length : place) + 1;
}

/** A name without any words brings the default one back. */
export function renameSpeaker(speakers: Speakers, id: string, name: string): Speakers {
  const given = onOneLine(name) || null;
  return speakers.map(speaker => (speaker.id === id ? { ...speaker, name: given } : speaker));
}
