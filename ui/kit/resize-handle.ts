import './resize-handle.css';
import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react';

const STEP = 16;
const LARGE_STEP = 64;
/** A run of arrow keys commits once, this long after the last. */
const KEYS_SETTLE = 300;

interface ResizeHandleOptions {
  readonly width: number;
  readonly panel?: RefObject<HTMLElement | null> | undefined;
  readonly clamp: (width: number) => number;
  /** 1 with the handle on the panel's right edge, -1 on its left. */
  readonly direction: 1 | -1;
  /** While it is being dragged. */
  readonly onChange: (width: number) => void;
  /** Once it has been let go. */
  readonly onCommit: (width: number) => void;
  readonly disabled?: boolean;
}

interface PendingCommit {
  readonly timer: ReturnType<typeof setTimeout>;
  readonly commit: () => void;
}

/** The draggable edge of a panel. The owner draws it as a separator and keeps the committed width. */
export function useResizeHandle(options: ResizeHandleOptions) {
  const { panel, width, disabled = false } = options;
  const current = useRef(options);
  const latestWidth = useRef(width);
  const pending = useRef<PendingCommit>(undefined);
  const endDrag = useRef<() => void>(undefined);
  const [measured, setMeasured] = useState<number>();

  useEffect(() => {
    current.current = options;
  });
  useEffect(() => {
    latestWidth.current = width;
  }, [width]);

  useEffect(() => {
    const element = panel?.current;
    if (disabled || !element || typeof ResizeObserver === 'undefined') return;
    const sizes = new ResizeObserver(() => {
      const laidOut = widthOf(element);
      if (laidOut > 0) setMeasured(laidOut);
    });
    sizes.observe(element, { box: 'border-box' });
    return () => sizes.disconnect();
  }, [panel, disabled]);

  useEffect(() => {
    if (disabled) return;
    return () => {
      endDrag.current?.();
      commitNow(pending);
    };
  }, [disabled]);

  const startWidth = () => {
    const element = panel?.current;
    return element ? widthOf(element) : latestWidth.current;
  };

  const onPointerDown = (event: PointerEvent) => {
    if (disabled || event.button !== 0) return;
    event.preventDefault();
    endDrag.current?.();
    commitNow(pending);
    const start = startWidth();
    endDrag.current = followPointer(event.nativeEvent, {
      start,
      widthAt: moved => current.current.clamp(start + current.current.direction * moved),
      onChange: next => current.current.onChange(next),
      onCommit: next => current.current.onCommit(next),
    });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (disabled || (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight')) return;
    event.preventDefault();
    const { clamp, direction, onChange } = current.current;
    const step = (event.shiftKey ? LARGE_STEP : STEP) * (event.key === 'ArrowRight' ? 1 : -1);
    const base = pending.current ? latestWidth.current : startWidth();
    const next = clamp(base + step * direction);
    if (next === base) return;
    latestWidth.current = next;
    onChange(next);
    clearTimeout(pending.current?.timer);
    pending.current = {
      timer: setTimeout(() => commitNow(pending), KEYS_SETTLE),
      commit: () => current.current.onCommit(next),
    };
  };

  return { onPointerDown, onKeyDown, laidOutWidth: panel ? (measured ?? width) : width };
}

function commitNow(pending: RefObject<PendingCommit | undefined>): void {
  const waiting = pending.current;
  if (!waiting) return;
  clearTimeout(waiting.timer);
  pending.current = undefined;
  waiting.commit();
}

function widthOf(element: HTMLElement): number {
  return Math.round(element.getBoundingClientRect().width);
}

interface Drag {
  readonly start: number;
  readonly widthAt: (moved: number) => number;
  readonly onChange: (width: number) => void;
  readonly onCommit: (width: number) => void;
}

type PointerEventType = 'pointermove' | 'pointerup' | 'pointercancel';

/** Changes the width once a frame until the pointer is let go. The result ends it without a commit. */
function followPointer(down: globalThis.PointerEvent, drag: Drag): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let width = drag.start;
  let x = down.clientX;
  let frame: number | undefined;

  const apply = () => {
    frame = undefined;
    const next = drag.widthAt(x - down.clientX);
    if (next === width) return;
    width = next;
    drag.onChange(next);
  };
  const end = () => {
    if (signal.aborted) return;
    listeners.abort();
    if (frame !== undefined) cancelAnimationFrame(frame);
    document.body.classList.remove('is-resizing');
  };
  const listen = (type: PointerEventType, handle: (event: globalThis.PointerEvent) => void) =>
    addEventListener(
      type,
      event => {
        if (event.pointerId === down.pointerId) handle(event);
      },
      { signal },
    );

  document.body.classList.add('is-resizing');
  listen('pointermove', event => {
    x = event.clientX;
    frame ??= requestAnimationFrame(apply);
  });
  listen('pointerup', () => {
    const isBehind = frame !== undefined;
    end();
    if (isBehind) apply();
    if (width !== drag.start) drag.onCommit(width);
  });
  listen('pointercancel', end);
  addEventListener('blur', end, { signal });
  return end;
}
