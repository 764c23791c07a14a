/** The two forms of what an agent asks: a card while it waits, one line afterwards. */
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useId,
  useRef,
} from 'react';
import { StepFold } from '../../chats/step-fold.tsx';
import { useFocusComposer, useFocusComposerAfterwards } from '../../composer/use-focus-composer.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { RequestKeys } from './request-keys.tsx';
import { cancel } from './use-answer-guard.ts';
import './request-frame.css';

interface RequestFrameProps extends ComponentProps<'section'> {
  readonly icon: IconName;
  readonly heading: string;
  /** Stands behind the heading. */
  readonly mark?: ReactNode;
}

export function RequestFrame(props: RequestFrameProps) {
  const { icon, heading, mark, onKeyDown, children, ...rest } = props;
  const focusComposer = useFocusComposer();
  useFocusComposerAfterwards();
  const headingId = useId();
  const clicked = useRef(false);
  // An answer moves the next card under the pointer: a double click that began elsewhere isn't for it.
  const onClickCapture = (event: MouseEvent) => {
    if (event.detail <= 1) clicked.current = true;
    else if (!clicked.current) cancel(event);
  };
  const leaveOnEscape = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return onKeyDown?.(event);
    cancel(event);
    focusComposer();
  };
  return (
    <section
      {...rest}
      className="request-card"
      aria-labelledby={headingId}
      tabIndex={-1}
      onKeyDown={leaveOnEscape}
      onClickCapture={onClickCapture}
    >
      <header className="request-head">
        <Icon name={icon} size={18} />
        <span className="request-heading" id={headingId}>
          {heading}
        </span>
        {mark}
        <RequestKeys />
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
