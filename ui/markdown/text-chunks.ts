/** Cuts long texts and tables into pieces that can be drawn one by one. */
import type { InlineRun } from './inline.ts';

export interface TextChunk {
  /** Offsets and lengths count UTF-16 units. */
  readonly start: number;
  readonly text: string;
  readonly lines: number;
}

export interface FormattedChunk extends TextChunk {
  readonly runs: readonly InlineRun[];
}

export interface RowGroup<Row> {
  readonly start: number;
  readonly items: readonly Row[];
}

export function chunkText(text: string, maxChars = 4096, maxLines = 40): readonly TextChunk[] {
  const chunks: TextChunk[] = [];
  for (let start = 0; start < text.length; ) {
    const { end, breaks } = chunkEnd(text, start, maxChars, maxLines);
    const lines = text[end - 1] === '\n' ? breaks : breaks + 1;
    chunks.push({ start, text: text.slice(start, end), lines });
    start = end;
  }
  return chunks;
}

function chunkEnd(text: string, start: number, maxChars: number, maxLines: number) {
  const limit = Math.min(text.length, start + maxChars);
  let breaks = 0;
  for (
    let at = text.indexOf('\n', start);
    at !== -1 && at < limit;
    at = text.indexOf('\n', at + 1)
  ) {
    breaks += 1;
    if (breaks === maxLines) return { end: at + 1, breaks };
  }
  if (limit === text.length || !isHighSurrogate(text.charCodeAt(limit - 1))) {
    return { end: limit, breaks };
  }
  return { end: limit - 1 > start ? limit - 1 : limit + 1, breaks };
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}

export function chunkRuns(runs: readonly InlineRun[]): {
  readonly text: string;
  readonly chunks: readonly FormattedChunk[];
} {
  const text = runs.map(run => run.text).join('');
  let index = 0;
  let runStart = 0;
  const chunks = chunkText(text).map(chunk => {
    const end = chunk.start + chunk.text.length;
    const covering: InlineRun[] = [];
    for (let run = runs[index]; run && runStart < end; run = runs[index]) {
      const runEnd = runStart + run.text.length;
      const from = Math.max(chunk.start, runStart) - runStart;
      covering.push({ text: run.text.slice(from, end - runStart), marks: run.marks });
      if (runEnd > end) break;
      runStart = runEnd;
      index += 1;
    }
    return { ...chunk, runs: covering };
  });
  return { text, chunks };
}

export function chunkRows<Row>(rows: readonly Row[], size = 32): readonly RowGroup<Row>[] {
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, group) => {
    const start = group * size;
    return { start, items: rows.slice(start, start + size) };
  });
}
