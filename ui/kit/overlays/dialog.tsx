import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../class-names.ts';
import { Icon } from '../icon.tsx';
import { useOverlay } from './use-overlay.ts';
import './dialog.css';

interface DialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly children?: ReactNode;
  readonly footer?: ReactNode;
  readonly size?: 'sm' | 'md' | 'lg' | 'xl';
  readonly className?: string | undefined;
  /** Without a head: the content brings its own. */
  readonly bare?: boolean;
}

/** Covers the window until its owner closes it; the backdrop then fades out behind the user's back. */
export function Dialog({ open, onClose, size = 'md', bare = false, ...content }: DialogProps) {
  const id = useId();
  const dim = useRef<HTMLDivElement>(null);
  const [mounted, setMounted] = useState(open);
  if (open && !mounted) setMounted(true);
  const closing = mounted && !open;

  useEffect(() => {
    if (!closing) return;
    let current = true;
    const fades = dim.current?.getAnimations() ?? [];
    Promise.allSettled(fades.map(fade => fade.finished)).then(() => {
      if (current) setMounted(false);
    });
    return () => {
      current = false;
    };
  }, [closing]);

  if (!open && !mounted) return null;
  return createPortal(
    <div
      className={classNames('overlay', closing && 'is-closing')}
      inert={closing}
      aria-hidden={closing || undefined}
      onMouseDown={event => {
        if (event.target !== event.currentTarget || closing) return;
        // The rest of a double click on what opened the dialog neither closes it nor takes its focus.
        if (event.detail > 1) event.preventDefault();
        else onClose();
      }}
    >
      <div ref={dim} className="overlay-dim" aria-hidden="true" />
      <div className="overlay-titlebar" aria-hidden="true" />
      <DialogFrame
        {...content}
        onClose={onClose}
        closing={closing}
        id={id}
        size={size}
        bare={bare}
      />
    </div>,
    document.body,
  );
}

interface DialogFrameProps extends Omit<DialogProps, 'open'> {
  readonly closing: boolean;
  readonly id: string;
}

function DialogFrame({
  onClose,
  closing,
  id,
  title,
  description,
  size,
  className,
  bare,
  footer,
  children,
}: DialogFrameProps) {
  const t = useT();
  const frame = useRef<HTMLDivElement>(null);
  useOverlay(frame, onClose, true, closing);
  const titleId = `${id}_t`;
  const descriptionId = `${id}_d`;
  return (
    <div
      ref={frame}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      aria-describedby={description ? descriptionId : undefined}
      tabIndex={-1}
      className={classNames('dialog', `dialog-${size}`, className)}
    >
      {bare ? (
        <h2 id={titleId} className="sr-only">
          {title}
        </h2>
      ) : (
        <div className="dialog-head">
          <h2 id={titleId} className="dialog-title">
            {title}
          </h2>
          <button
            type="button"
            className="icon-btn icon-btn-md"
            aria-label={t('common.close')}
            onClick={onClose}
          >
            <Icon name="x" size={16} />
          </button>
        </div>
      )}
      {description && (
        <p id={descriptionId} className="dialog-desc">
          {description}
        </p>
      )}
      <div className="dialog-body">{children}</div>
      {footer && <div className="dialog-foot">{footer}</div>}
    </div>
  );
}
