/** The two forms of what an agent asks: a card while it waits, one line afterwards. */
import { type ComponentProps, type MouseEvent, type ReactNode, useId, useRef } from 'react';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { StepFold } from '../step-fold.tsx';
import { cancel } from './use-answer-focus.ts';
import './request-frame.css';

interface RequestFrameProps extends ComponentProps<'section'> {
  readonly icon: IconName;
  readonly heading: string;
  /** Stands behind the heading. */
  readonly mark?: ReactNode;
}

export function RequestFrame({ icon, heading, mark, children, ...rest }: RequestFrameProps) {
  const headingId = useId();
  const clicked = useRef(false);
  // An answer moves the next card under the pointer: a double click that began elsewhere isn't for it.
  const onClickCapture = (event: MouseEvent) => {
    if (event.detail <= 1) clicked.current = true;
    else if (!clicked.current) cancel(event);
  };
  return (
    <section
      {...rest}
      className="request-card"
      aria-labelledby={headingId}
      onClickCapture={onClickCapture}
    >
      <header className="request-head">
        <Icon name={icon} size={18} />
        <span className="request-heading" id={headingId}>
          {heading}
        </span>
        {mark}
      </header>
      {children}
    </section>
  );
}

interface RequestRecordProps {
  readonly id: string;
  readonly icon: IconName;
  /** How it ended. */
  readonly status: string;
  /** What it was about. */
  readonly summary: string;
  /** Shown whether the record is open or not. */
  readonly below?: ReactNode;
  readonly children: ReactNode;
}

export function RequestRecord({ id, icon, status, summary, below, children }: RequestRecordProps) {
  return (
    <div className="request-record">
      <StepFold
        stateKey={`request:${id}:open`}
        mark={<Icon name={icon} size={14} />}
        title={summary ? `${status} · ${summary}` : status}
      >
        <div className="request-record-body">{children}</div>
      </StepFold>
      {below}
    </div>
  );
}
