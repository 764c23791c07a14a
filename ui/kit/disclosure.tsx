import { type ReactNode, useId, useState } from 'react';
import { Icon } from './icon.tsx';
import './disclosure.css';

interface DisclosureProps {
  readonly title: string;
  readonly openAtFirst?: boolean;
  /** Keeps its state while it is folded. */
  readonly children: ReactNode;
}

/** What few need, behind a line that unfolds it. */
export function Disclosure({ title, openAtFirst = false, children }: DisclosureProps) {
  const id = useId();
  const [open, setOpen] = useState(openAtFirst);
  return (
    <div className="disclosure">
      <button
        type="button"
        className="disclosure-head"
        aria-expanded={open}
        aria-controls={id}
        onClick={() => setOpen(!open)}
      >
        <Icon name="chevronRight" size={14} />
        {title}
      </button>
      <div id={id} className="disclosure-body" hidden={!open}>
        {children}
      </div>
    </div>
  );
}
