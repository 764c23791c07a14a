/** A panel whose handle is on the side that the test asks for, and the widths that were kept. */
import { useRef, useState } from 'react';
import { draw } from '../../test/support/window/draw.ts';
import { useResizeHandle } from './resize-handle.ts';

const commits: number[] = [];

function Panel({ direction }: { readonly direction: 1 | -1 }) {
  const panel = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(288);
  const { laidOutWidth, ...handlers } = useResizeHandle({
    width,
    panel,
    direction,
    clamp: next => Math.min(Math.max(next, 220), 420),
    onChange: setWidth,
    onCommit: next => commits.push(next),
  });
  return (
    <div ref={panel} style={{ width, height: 100 }}>
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved */}
      <div
        role="separator"
        tabIndex={0}
        aria-valuenow={laidOutWidth}
        style={{ width: 20, height: 40, background: 'gray' }}
        {...handlers}
      />
    </div>
  );
}

Object.assign(window, { commits });
draw(
  <>
    <Panel direction={1} />
    <Panel direction={-1} />
  </>,
);
