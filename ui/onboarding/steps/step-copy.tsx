import type { ReactNode } from 'react';
import { classNames } from '../../kit/class-names.ts';

interface StepCopyProps {
  readonly eyebrow: string;
  readonly title: string;
  readonly text: string;
  readonly large?: boolean;
  readonly children?: ReactNode;
}

/** The words of a step. Its heading takes the focus when the step appears. */
export function StepCopy({ eyebrow, title, text, large = false, children }: StepCopyProps) {
  return (
    <section className={classNames('onboarding-copy', large && 'is-large')}>
      <p className="onboarding-eyebrow">{eyebrow}</p>
      <h1 tabIndex={-1}>{title}</h1>
      <p className="onboarding-lead">{text}</p>
      {children}
    </section>
  );
}
