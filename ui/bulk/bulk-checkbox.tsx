import type { SelectionState } from '../../src/application/bulk/bulk-selection.ts';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import './bulk-checkbox.css';

interface BulkCheckboxProps {
  readonly state: SelectionState;
  readonly label: string;
  /** With the shift key a whole range is meant. */
  readonly onToggle: (shift: boolean) => void;
  readonly className?: string;
}

/** Selects a row or a group; the row around it doesn't open. */
export function BulkCheckbox({ state, label, onToggle, className }: BulkCheckboxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box can't show "mixed" without a script
    <button
      type="button"
      role="checkbox"
      aria-checked={state}
      aria-label={label}
      title={label}
      className={classNames('bulk-box', className)}
      onKeyDown={event => {
        if (event.key === ' ' || event.key === 'Enter') event.stopPropagation();
      }}
      onClick={event => {
        event.stopPropagation();
        onToggle(event.shiftKey);
      }}
    >
      {state !== 'false' && <Icon name={state === 'mixed' ? 'minus' : 'check'} size={12} />}
    </button>
  );
}
