import type { ReactNode } from 'react';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import './step-line.css';

interface StepLineProps {
  /** An icon of 14 px, a spinner or a dot. */
  readonly mark: ReactNode;
  readonly title: string;
  /** The work that it names is going on. */
  readonly live?: boolean;
  /** Counts and hints after the title. */
  readonly children?: ReactNode;
  /** Buttons of their own, beside the line. */
  readonly actions?: ReactNode;
  readonly open: boolean;
  /** Absent when there is nothing to unfold. */
  readonly onToggle?: (() => void) | undefined;
}

/** One quiet line for something that the agent did, which unfolds into a `StepBody` under it. */
export function StepLine({
  mark,
  title,
  live = false,
  children,
  actions,
  open,
  onToggle,
}: StepLineProps) {
  return (
    <div className="step-line">
      <button
        type="button"
        className="step-line-head"
        disabled={!onToggle}
        aria-expanded={onToggle && open}
        onClick={onToggle}
      >
        <span className="step-line-mark">{mark}</span>
        <span className={classNames('step-line-title', live && 'is-live')} title={title}>
          {title}
        </span>
        {children}
        {onToggle && <Icon name="chevronDown" size={14} className="step-line-caret" />}
      </button>
      {actions && <div className="step-line-actions">{actions}</div>}
    </div>
  );
}

/** A few words after the title of a step. */
export function StepHint({ children }: { readonly children: ReactNode }) {
  return <span className="step-line-hint">{children}</span>;
}

/** What a step unfolds into, set in to where its title begins. */
export function StepBody({ children }: { readonly children: ReactNode }) {
  return <div className="step-line-body">{children}</div>;
}
