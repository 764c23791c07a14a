/** The boxes of the activity panel, and the rows in them. */
import { type ReactNode, useState } from 'react';
import { durationText } from '../../src/application/texts/formats.ts';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import './side-box.css';

interface SideBoxProps {
  readonly title: string;
  /** At the far end of the title. */
  readonly note?: string;
  readonly children: ReactNode;
}

/** Folds away, and is open at first. */
export function SideBox({ title, note, children }: SideBoxProps) {
  const [open, setOpen] = useState(true);
  return (
    <section className="side-box" aria-label={title}>
      <button
        type="button"
        className="side-box-head"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span className="side-box-title">{title}</span>
        {note && <span className="side-box-note">{note}</span>}
        <Icon name="chevronDown" size={14} className="side-box-caret" />
      </button>
      {open && <div className="side-box-body">{children}</div>}
    </section>
  );
}

interface SideRowProps {
  readonly icon: ReactNode;
  readonly title: string;
  /** Says how it ended, where the icon doesn't. */
  readonly mark?: ReactNode;
  /** In milliseconds; null when it isn't known. */
  readonly elapsed: number | null;
  readonly onOpen: () => void;
  readonly stop?: ReactNode;
}

/** One thing that runs or has run; it opens its details. */
export function SideRow({ icon, title, mark, elapsed, onOpen, stop }: SideRowProps) {
  const t = useT();
  return (
    <div className="side-row">
      <button type="button" className="side-row-main" title={title} onClick={onOpen}>
        <span className="side-row-icon">{icon}</span>
        <span className="side-row-title">{title}</span>
        {mark}
        {elapsed !== null && <span className="side-row-time">{durationText(t, elapsed)}</span>}
      </button>
      {stop}
    </div>
  );
}

export function StopButton({
  label,
  onStop,
}: {
  readonly label: string;
  readonly onStop: () => void;
}) {
  return <IconButton icon="stop" size="xs" label={label} onClick={onStop} />;
}
