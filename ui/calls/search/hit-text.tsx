import { Fragment } from 'react';

interface HitTextProps {
  readonly text: string;
  /** From and to, in order and apart from one another. */
  readonly ranges: readonly (readonly [number, number])[];
}

export function HitText({ text, ranges }: HitTextProps) {
  const plainFrom = [0, ...ranges.map(([, end]) => end)];
  return plainFrom.map((from, index) => {
    const [start, end] = ranges[index] ?? [text.length, text.length];
    return (
      <Fragment key={from}>
        {text.slice(from, start)}
        {end > start && <mark className="hit-mark">{text.slice(start, end)}</mark>}
      </Fragment>
    );
  });
}
