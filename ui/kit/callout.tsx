import { createContext, type ReactNode, useContext, useEffect, useRef } from 'react';
import { textOfChildren } from './children.ts';
import { IconButton } from './icon-button.tsx';
import './callout.css';

export interface CalloutNotice {
  readonly key: string;
  readonly title?: string | undefined;
  readonly body: ReactNode;
}

/** Takes over error notices of its part of the page; without one they are drawn in place. */
export const CalloutHostContext = createContext<((notice: CalloutNotice) => void) | undefined>(
  undefined,
);

interface CalloutProps {
  readonly tone?: 'info' | 'ok' | 'warn' | 'err';
  readonly title?: string | undefined;
  readonly children?: ReactNode;
  readonly actions?: ReactNode;
  readonly onClose?: (() => void) | undefined;
  readonly closeLabel?: string | undefined;
}

export function Callout({
  tone = 'info',
  title,
  children,
  actions,
  onClose,
  closeLabel,
}: CalloutProps) {
  const host = useContext(CalloutHostContext);
  const takenOver = tone === 'err' ? host : undefined;
  const key = `${title ?? ''}:${textOfChildren(children)}`;
  const sentKey = useRef<string>(undefined);
  useEffect(() => {
    if (!takenOver || sentKey.current === key) return;
    sentKey.current = key;
    takenOver({ key, title, body: children });
  });

  if (takenOver) return actions ? <div className="feedback-retry">{actions}</div> : null;
  return (
    <div className={`callout callout-${tone}`} role={tone === 'err' ? 'alert' : 'status'}>
      <div className="callout-body">
        {title && <strong className="callout-title">{title}</strong>}
        {children && <div className="callout-text">{children}</div>}
      </div>
      {actions && <div className="callout-actions">{actions}</div>}
      {onClose && (
        <IconButton
          icon="x"
          size="xs"
          label={closeLabel}
          className="callout-close"
          onClick={onClose}
        />
      )}
    </div>
  );
}
