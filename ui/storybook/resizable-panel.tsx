import { useRef, useState } from 'react';
import { useResizeHandle } from '../kit/resize-handle.ts';

const LIMITS = { least: 220, most: 420 } as const;

interface ResizablePanelProps {
  readonly label: string;
  readonly text: string;
}

export function ResizablePanel({ label, text }: ResizablePanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(288);
  const [committed, setCommitted] = useState(width);
  const { laidOutWidth, ...handlers } = useResizeHandle({
    width,
    panel,
    direction: 1,
    clamp: next => Math.min(Math.max(next, LIMITS.least), LIMITS.most),
    onChange: setWidth,
    onCommit: setCommitted,
  });
  return (
    <div ref={panel} className="resizable-panel" style={{ width }} data-committed={committed}>
      {text}
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved */}
      <div
        role="separator"
        className="resize-handle"
        aria-orientation="vertical"
        aria-label={label}
        aria-valuenow={laidOutWidth}
        aria-valuemin={LIMITS.least}
        aria-valuemax={LIMITS.most}
        tabIndex={0}
        {...handlers}
      />
    </div>
  );
}
