/** What models are given of a call, and how their answers are read. */
import { languageName } from '../../../../domain/calls/call-titles.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';

/** Of speech in any other language the model has to tell by itself what it is. */
const NAMED_LANGUAGES = ['ru', 'en', 'de', 'fr', 'es', 'it', 'pt', 'uk', 'pl'];

/** Gives the name under which a speaker is shown. */
export type SpeakerLabel = (speaker: string) => string;

export interface Prompt {
  readonly system: string;
  readonly user: string;
}

export function writtenLanguage(code: string | null): string {
  const name = NAMED_LANGUAGES.includes(code ?? '') ? languageName(code) : null;
  return name ?? 'the language of the transcript';
}

/** One line for each phrase, counted from 1, as long as there is room. */
export function numberedTranscript(
  segments: readonly TranscriptSegment[],
  label: SpeakerLabel,
  maximum = Number.POSITIVE_INFINITY,
): string {
  const lines: string[] = [];
  let room = maximum;
  for (const segment of segments) {
    const line = numberedLine(segment, lines.length + 1, label);
    room -= line.length + 1;
    if (room < 0) break;
    lines.push(line);
  }
  return lines.join('\n');
}

export function numberedLine(
  { speaker, text }: TranscriptSegment,
  number: number,
  label: SpeakerLabel,
): string {
  return `[${number}] ${label(speaker)}: ${text.trim()}`;
}

/** The JSON object in an answer, whatever the model says around it; undefined where there is none. */
export function objectIn(answer: string): unknown {
  const [from, to] = [answer.indexOf('{'), answer.lastIndexOf('}')];
  if (from < 0 || to < from) return undefined;
  try {
    return JSON.parse(answer.slice(from, to + 1));
  } catch {
    return undefined;
  }
}

export function filledText(value: unknown): string | null {
  return typeof value === 'string' && value.trim() !== '' ? value : null;
}
