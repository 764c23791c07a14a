import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { useT } from '../app/use-t.ts';
import './show-all-button.css';

interface ShowAllButtonProps {
  readonly count: number;
  readonly widened: boolean;
  readonly onChange: (widened: boolean) => void;
}

/** Ends a list that shows only its first rows. */
export function ShowAllButton({ count, widened, onChange }: ShowAllButtonProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const toggle = () => {
    flushSync(() => onChange(!widened));
    // What a long list leaves when it is folded may lie far above.
    if (widened) button.current?.scrollIntoView({ block: 'nearest' });
  };
  return (
    <button
      ref={button}
      type="button"
      className="sidebar-show-all"
      aria-expanded={widened}
      onClick={toggle}
    >
      {widened ? t('common.collapse') : `${t('nav.showAll')} (${count})`}
    </button>
  );
}
