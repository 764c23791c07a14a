import { type CSSProperties, type ReactNode, type RefObject, useRef } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../class-names.ts';
import { useOutsidePress } from './outside-press.ts';
import type { Align, Placement } from './placement.ts';
import { usePopoverPosition } from './popover-position.ts';
import { useOverlay } from './use-overlay.ts';
import './floating.css';
import './popover.css';

interface PopoverProps {
  readonly open: boolean;
  readonly onClose: () => void;
  readonly anchor: RefObject<HTMLElement | null>;
  readonly children: ReactNode;
  readonly label: string;
  readonly align?: Align;
  readonly placement?: Placement;
  readonly width?: number | string | undefined;
  readonly className?: string | undefined;
}

/** A box beside its anchor for choices and details. The page behind it can still be pressed. */
export function Popover({
  open,
  onClose,
  anchor,
  children,
  label,
  align = 'start',
  placement = 'top',
  width,
  className,
}: PopoverProps) {
  const box = useRef<HTMLDivElement>(null);
  const position = usePopoverPosition(open, box, anchor, { align, placement, gap: 6 });
  useOutsidePress(open, box, anchor, onClose);
  if (!open) return null;
  return createPortal(
    <PopoverSurface
      ref={box}
      onClose={onClose}
      label={label}
      style={{ ...position, width }}
      className={className}
    >
      {children}
    </PopoverSurface>,
    document.body,
  );
}

interface PopoverSurfaceProps {
  readonly ref: RefObject<HTMLDivElement | null>;
  readonly onClose: () => void;
  readonly label: string;
  readonly style: CSSProperties;
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

function PopoverSurface({ ref, onClose, label, style, className, children }: PopoverSurfaceProps) {
  useOverlay(ref, onClose, style.visibility === 'visible');
  return (
    <div
      ref={ref}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={classNames('popover', className)}
      style={style}
    >
      {children}
    </div>
  );
}
