import { chaptersOf } from '../../../../domain/calls/chapters.ts';
import { clockOf } from '../../../../domain/calls/clock.ts';
import { onOneLine } from '../../../../shared/plain-text.ts';
import {
  callName,
  type ExportedCall,
  metaLine,
  participantsOf,
  type ShownSummary,
  summaryOf,
} from './exported-call.ts';

const MARKS = /[\\`*_[\]<>|~]/g;
/** What begins a heading, a quote or a list. */
const LINE_START = /^(\s*)([#>+-]|\d+[.)])(?=\s|$)/gm;

export function exportMarkdown(exported: ExportedCall, timeZone: string | null): string {
  const { call, text, label } = exported;
  const participants = participantsOf(exported);
  const summary = summaryOf(exported);
  const chapters = chaptersOf(call.chapters, call.segments);
  const lines = [
    `# ${escapeMarkdown(callName(exported))}`,
    '',
    escapeMarkdown(metaLine(exported, timeZone)),
  ];
  if (participants.length > 0) {
    lines.push('', `${text.participants}: ${participants.map(escapeMarkdown).join(', ')}`);
  }
  if (summary) lines.push('', `## ${text.summary}`, '', ...summaryLines(summary, text.stale));
  if (chapters.length > 0) {
    lines.push('', `## ${text.chapters}`, '');
    for (const { start, title, summary: about } of chapters) {
      const more = about ? ` — ${escapeMarkdown(about)}` : '';
      lines.push(`- **${clockOf(start)}** ${escapeMarkdown(title)}${more}`);
    }
  }
  if (call.segments.length > 0) lines.push('', `## ${text.transcript}`);
  for (const { speaker, start, text: phrase } of call.segments) {
    const who = `**${escapeMarkdown(label(speaker))}** [${clockOf(start)}]`;
    lines.push('', `${who}: ${escapeMarkdown(onOneLine(phrase))}`);
  }
  return `${lines.join('\n')}\n`;
}

function summaryLines({ lead, isStale, sections }: ShownSummary, stale: string): readonly string[] {
  return [
    ...(isStale ? [`> ${escapeMarkdown(stale)}`, ''] : []),
    escapeMarkdown(lead),
    ...sections.flatMap(({ name, items }) => [
      '',
      `### ${name}`,
      '',
      ...items.map(item => `- ${escapeMarkdown(item.text)}`),
    ]),
  ];
}

function escapeMarkdown(text: string): string {
  return text.replace(MARKS, '\\$&').replace(LINE_START, (_, indent: string, mark: string) => {
    return `${indent}${mark.slice(0, -1)}\\${mark.slice(-1)}`;
  });
}
