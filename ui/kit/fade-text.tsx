import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from './class-names.ts';
import { canWatchTextCut, isCut, watchTextCut } from './text-cut.ts';
import './fade-text.css';

interface FadeTextProps {
  readonly children: ReactNode;
  /** Measured again when it changes. */
  readonly text?: string;
  readonly className?: string | undefined;
  /** For rows of long tables: only those on screen are measured, and all of them together. */
  readonly deferMeasurement?: boolean;
}

/** A line that fades out where it is cut. */
export function FadeText({ children, text, className, deferMeasurement = false }: FadeTextProps) {
  const element = useRef<HTMLSpanElement>(null);
  const [cut, setCut] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text or class needs another look
  useLayoutEffect(() => {
    const line = element.current;
    if (!line) return;
    if (deferMeasurement && canWatchTextCut()) return watchTextCut(line);
    const measure = () => setCut(isCut(line));
    measure();
    if (typeof ResizeObserver === 'undefined') return;
    const sizes = new ResizeObserver(measure);
    sizes.observe(line);
    return () => sizes.disconnect();
  }, [text, className, deferMeasurement]);

  return (
    <span ref={element} className={classNames('fade-text', cut && 'is-cut', className)}>
      {children}
    </span>
  );
}
