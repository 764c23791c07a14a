import type { ReactNode } from 'react';
import { useScopedState } from './scoped-state.tsx';
import { StepBody, StepLine } from './step-line.tsx';

interface StepFoldProps {
  /** Under which the feed remembers whether it is open. */
  readonly stateKey: string;
  readonly mark: ReactNode;
  readonly title: string;
  readonly live?: boolean;
  /** Drawn only while the fold is open. */
  readonly children: ReactNode;
}

/** A step that is closed at first. */
export function StepFold({ stateKey, children, ...line }: StepFoldProps) {
  const [open, setOpen] = useScopedState(stateKey, false);
  return (
    <div>
      <StepLine {...line} open={open} onToggle={() => setOpen(!open)} />
      {open && <StepBody>{children}</StepBody>}
    </div>
  );
}
