import { type ReactNode, useEffect, useRef } from 'react';
import './formula.css';

interface FormulaProps {
  /** In the notation of TeX: text only. */
  readonly children: ReactNode;
  /** On lines of its own. */
  readonly display?: boolean;
  /** Where its source begins in the text that is copied. */
  readonly start?: number;
}

/**
 * Typesets a formula over its source. The source stays the element's text, so that it is what a selection
 * copies, and what shows until the typesetter has come or when the formula is wrong.
 */
export function Formula({ children, display = false, start }: FormulaProps) {
  const element = useRef<HTMLSpanElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the source is read from the element
  useEffect(() => {
    let wanted = true;
    import('./typeset.ts').then(
      ({ typeset }) => {
        if (wanted && element.current) typeset(element.current, display);
      },
      error => console.warn('a formula stays as it was written:', error),
    );
    return () => {
      wanted = false;
    };
  }, [children, display]);
  return (
    <span
      ref={element}
      className="formula"
      data-display={display || undefined}
      data-text-start={start}
    >
      {children}
    </span>
  );
}
