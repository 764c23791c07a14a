/** A call as subtitles: a few words at a time, in lines that can be read while they are spoken. */
import type { TranscriptSegment, TranscriptWord } from '../../../../domain/calls/transcript.ts';
import { escapeMarkup } from '../../../../shared/plain-text.ts';
import type { ExportedCall } from './exported-call.ts';

const LINE_CHARS = 42;
const MAX_LINES = 2;
const MAX_SECONDS = 7;
const MIN_SECONDS = 0.5;

interface Cue {
  readonly start: number;
  readonly end: number;
  readonly speaker: string;
  readonly text: string;
  /** Somebody else speaks now. */
  readonly isTurn: boolean;
}

export function exportSrt(exported: ExportedCall): string {
  const blocks = cuesOf(exported).map((cue, index) => {
    const lines = wrapLines(spokenText(cue, exported));
    return [`${index + 1}`, timeLine(cue, ','), ...lines].join('\n');
  });
  return blocks.length === 0 ? '' : `${blocks.join('\n\n')}\n`;
}

/** Who speaks stands in the marks of each cue. */
export function exportVtt(exported: ExportedCall): string {
  const blocks = cuesOf(exported).map(cue => {
    const lines = wrapLines(cue.text).map(escapeMarkup).join('\n');
    return `${timeLine(cue, '.')}\n<v ${escapeMarkup(exported.label(cue.speaker))}>${lines}`;
  });
  return `WEBVTT\n\n${blocks.length === 0 ? '' : `${blocks.join('\n\n')}\n`}`;
}

function cuesOf(exported: ExportedCall): readonly Cue[] {
  const segments = exported.call.segments.toSorted((one, other) => one.start - other.start);
  const cues = segments.flatMap((segment, index) =>
    cuesOfPhrase(segment, segments[index - 1]?.speaker !== segment.speaker, exported),
  );
  cues.sort((one, other) => one.start - other.start);
  return cues.map((cue, index) => {
    const start = Math.max(0, cue.start);
    const next = cues[index + 1]?.start ?? Number.POSITIVE_INFINITY;
    const end = Math.min(Math.max(cue.end, start + MIN_SECONDS), next);
    return { ...cue, start, end: end > start ? end : start + 0.001 };
  });
}

function cuesOfPhrase(segment: TranscriptSegment, isTurn: boolean, exported: ExportedCall): Cue[] {
  const cues: Cue[] = [];
  for (const { text, start, end } of timedWords(segment)) {
    const last = cues.at(-1);
    const longer = last && { ...last, text: `${last.text} ${text}`, end };
    if (longer && fits(longer, exported)) cues[cues.length - 1] = longer;
    else cues.push({ text, start, end, speaker: segment.speaker, isTurn: isTurn && !last });
  }
  return cues;
}

function fits(cue: Cue, exported: ExportedCall): boolean {
  const lines = wrapLines(spokenText(cue, exported));
  return lines.length <= MAX_LINES && cue.end - cue.start <= MAX_SECONDS;
}

function spokenText({ isTurn, speaker, text }: Cue, { label }: ExportedCall): string {
  return isTurn ? `${label(speaker)}: ${text}` : text;
}

/** Words without times share the phrase's. */
function timedWords({ words, text, start, end }: TranscriptSegment): readonly TranscriptWord[] {
  const timed = words.map(word => ({ ...word, text: word.text.trim() }));
  const spoken = timed.filter(word => word.text !== '');
  if (spoken.length > 0) return spoken;
  const pieces = text.split(/\s+/).filter(piece => piece !== '');
  const step = (end - start) / Math.max(1, pieces.length);
  return pieces.map((piece, index) => ({
    text: piece,
    start: start + index * step,
    end: start + (index + 1) * step,
  }));
}

/** A word that is too long for a line has one to itself. */
function wrapLines(text: string): readonly string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(each => each !== '')) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && longer.length <= LINE_CHARS) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

function timeLine({ start, end }: Cue, separator: ',' | '.'): string {
  return `${subtitleTime(start, separator)} --> ${subtitleTime(end, separator)}`;
}

function subtitleTime(seconds: number, separator: string): string {
  const time = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds * 1000)) : 0;
  const clock = [
    Math.floor(time / 3_600_000),
    Math.floor(time / 60_000) % 60,
    Math.floor(time / 1000) % 60,
  ];
  const parts = clock.map(part => `${part}`.padStart(2, '0')).join(':');
  return `${parts}${separator}${`${time % 1000}`.padStart(3, '0')}`;
}
