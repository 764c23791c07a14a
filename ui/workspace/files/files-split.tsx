import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { useResizeHandle } from '../../kit/resize-handle.ts';
import './files-split.css';

const SIDE_MIN = 180;
const MAIN_MIN = 240;
/** No wider than this, there is room for one of the two. */
const NARROW = 620;

interface FilesSplitProps {
  /** In a narrow pane, whether to show what was chosen in place of the list. */
  readonly selected: boolean;
  readonly side: ReactNode;
  /** Told whether it covers the list, to which the user then needs a way back. */
  readonly main: (covering: boolean) => ReactNode;
}

/** A list, and beside it what was chosen there. */
export function FilesSplit({ selected, side, main }: FilesSplitProps) {
  const t = useT();
  const app = useApp();
  const split = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const isNarrow = useIsNarrow(split);
  const stored = useStore(({ settings }) => settings.fileListWidth);
  const [dragged, setDragged] = useState({ stored, width: stored });
  if (dragged.stored !== stored) setDragged({ stored, width: stored });
  const { laidOutWidth, ...handlers } = useResizeHandle({
    width: dragged.width,
    panel: list,
    direction: 1,
    disabled: isNarrow,
    clamp: width => {
      const room = (split.current?.clientWidth ?? innerWidth) - MAIN_MIN;
      return Math.round(Math.max(SIDE_MIN, Math.min(width, room)));
    },
    onChange: width => setDragged({ stored, width }),
    onCommit(fileListWidth) {
      if (fileListWidth !== stored) app.settings.patchSettings({ fileListWidth });
    },
  });
  return (
    <div ref={split} className={classNames('files-split', isNarrow && 'is-narrow')}>
      <div
        ref={list}
        className="files-split-side"
        hidden={isNarrow && selected}
        style={isNarrow ? undefined : { width: dragged.width }}
      >
        {side}
        {!isNarrow && (
          // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
          <div
            role="separator"
            className="resize-handle"
            tabIndex={0}
            aria-label={t('files.resize')}
            aria-orientation="vertical"
            aria-valuenow={laidOutWidth}
            {...handlers}
          />
        )}
      </div>
      <div className="files-split-main" hidden={isNarrow && !selected}>
        {main(isNarrow)}
      </div>
    </div>
  );
}

function useIsNarrow(element: RefObject<HTMLElement | null>): boolean {
  const [isNarrow, setNarrow] = useState(false);
  useEffect(() => {
    const observed = element.current;
    if (!observed) return;
    const sizes = new ResizeObserver(() => {
      // While it is hidden it has no width.
      if (observed.clientWidth > 0) setNarrow(observed.clientWidth <= NARROW);
    });
    sizes.observe(observed);
    return () => sizes.disconnect();
  }, [element]);
  return isNarrow;
}
