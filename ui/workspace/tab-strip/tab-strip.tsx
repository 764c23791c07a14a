/** The tabs of a pane beside the task: its files, pages or terminals. */
import type { MouseEvent, ReactNode } from 'react';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { useTabStrip } from './use-tab-strip.ts';
import './tab-strip.css';

interface TabStripProps {
  readonly label: string;
  /** Names the active tab. */
  readonly active: string | null;
  readonly children: ReactNode;
}

export function TabStrip({ label, active, children }: TabStripProps) {
  return (
    <div {...useTabStrip(active)} role="tablist" aria-label={label} className="tab-strip">
      {children}
    </div>
  );
}

interface StripTabProps {
  readonly isActive: boolean;
  readonly className?: string | false;
  readonly title?: string;
  readonly disabled?: boolean;
  readonly closeLabel: string;
  readonly closeDisabled?: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
  readonly onContextMenu?: (event: MouseEvent<HTMLElement>) => void;
  /** Lies over the cross. */
  readonly mark?: ReactNode;
  readonly children: ReactNode;
}

export function StripTab(props: StripTabProps) {
  const { isActive, className, title, disabled = false, closeLabel, mark, children } = props;
  const { closeDisabled = disabled, onSelect, onClose, onContextMenu } = props;
  return (
    <div className={classNames('strip-tab', isActive && 'is-active', className)}>
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        title={title}
        className="strip-tab-name"
        disabled={disabled}
        onClick={onSelect}
        // The middle button would otherwise scroll the strip.
        onMouseDown={event => event.button === 1 && event.preventDefault()}
        onAuxClick={event => event.button === 1 && onClose()}
        onContextMenu={onContextMenu}
        onKeyDown={({ key }) => key === 'Delete' && onClose()}
      >
        {children}
      </button>
      <span className="strip-tab-end">
        {mark}
        <IconButton
          icon="x"
          size="xs"
          tabIndex={-1}
          label={closeLabel}
          disabled={closeDisabled}
          onClick={onClose}
        />
      </span>
    </div>
  );
}

interface NewTabButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  readonly onClick: () => void;
}

export function NewTabButton(props: NewTabButtonProps) {
  return <IconButton icon="plus" size="sm" className="strip-new-tab" {...props} />;
}
