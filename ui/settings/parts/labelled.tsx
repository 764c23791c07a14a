import type { ReactNode } from 'react';

interface LabelledProps {
  readonly label: string;
  readonly children: ReactNode;
}

/** Shows the label of a control that has it for a name already, as text fields show theirs. */
export function Labelled({ label, children }: LabelledProps) {
  return (
    <div className="field">
      <span className="field-label" aria-hidden="true">
        {label}
      </span>
      {children}
    </div>
  );
}
