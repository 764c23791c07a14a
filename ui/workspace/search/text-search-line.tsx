import type { MatchedLine } from '../../../src/domain/search/text-matches.ts';

/** In a narrow column more of what stands before a match would push it out of sight. */
const LEAD_MAX = 16;

interface TextSearchLineProps {
  readonly line: MatchedLine;
  /** What will stand in the place of a match; null while nothing is to be replaced. */
  readonly preview: ((matched: string) => string) | null;
}

/** A line with its matches, each beside what takes its place. */
export function TextSearchLine({ line: { text, ranges }, preview }: TextSearchLineProps) {
  const pieces = ranges.map(([start, end], index) => {
    const before = text.slice(ranges[index - 1]?.[1] ?? 0, start);
    const matched = text.slice(start, end);
    return (
      <span key={start}>
        {index === 0 ? endOf(before.trimStart()) : before}
        {preview ? (
          <>
            <del>{matched}</del>
            <ins>{preview(matched)}</ins>
          </>
        ) : (
          <mark>{matched}</mark>
        )}
      </span>
    );
  });
  return (
    <span className="text-search-line">
      {pieces}
      {text.slice(ranges.at(-1)?.[1] ?? 0)}
    </span>
  );
}

function endOf(lead: string): string {
  return lead.length > LEAD_MAX ? `…${lead.slice(1 - LEAD_MAX)}` : lead;
}
