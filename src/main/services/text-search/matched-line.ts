/** Makes of a line with matches what a list of results shows. */
import type { MatchedLine } from '../../../domain/search/text-matches.ts';

const LINE_MAX = 240;
/** So much is kept before the first match of a line that is cut. */
const LINE_LEAD = 40;
/** No character has more bytes in UTF-8 for one UTF-16 unit. */
const UNIT_BYTES_MAX = 3;

type Ranges = MatchedLine['ranges'];

export function cutLine(line: number, whole: string, ranges: Ranges): MatchedLine {
  if (whole.length <= LINE_MAX) return { line, text: whole, ranges };
  const from = Math.max(0, (ranges[0]?.[0] ?? 0) - LINE_LEAD);
  const to = from + LINE_MAX;
  const before = from > 0 ? '…' : '';
  const text = `${before}${whole.slice(from, to)}${to < whole.length ? '…' : ''}`;
  const shift = before.length - from;
  return {
    line,
    text,
    ranges: ranges
      .map(([start, end]) => [start + shift, Math.min(end + shift, text.length)] as const)
      .filter(([start]) => start < text.length),
  };
}

/** For a line and its matches as bytes of UTF-8, in their order. */
export function matchLine(line: number, bytes: Buffer, byteRanges: Ranges): MatchedLine {
  const whole = bytes.toString().replace(/\r?\n$/, '');
  const shownBytes = (byteRanges[0]?.[0] ?? 0) + UNIT_BYTES_MAX * (LINE_MAX + 1);
  let byte = 0;
  let unit = 0;
  // A line can have a million bytes and as many matches: none is read twice, and the rest not at all.
  const unitAt = (offset: number) => {
    unit += bytes.toString('utf8', byte, offset).length;
    byte = offset;
    return unit;
  };
  const ranges = byteRanges
    .filter(([start]) => start <= shownBytes)
    .map(([start, end]) => [unitAt(start), unitAt(Math.min(end, shownBytes))] as const);
  return cutLine(line, whole, ranges);
}
