import type { ReactNode } from 'react';
import './confirm-checkbox.css';

interface ConfirmCheckboxProps {
  readonly children: ReactNode;
  /** Without it the form that it stands in keeps what the user has chosen. */
  readonly checked?: boolean;
  readonly onChange?: (checked: boolean) => void;
  readonly disabled?: boolean;
  readonly name?: string;
  readonly required?: boolean;
}

/** A sentence that the user has to stand behind. */
export function ConfirmCheckbox({ children, onChange, ...input }: ConfirmCheckboxProps) {
  return (
    <label className="server-setup-confirm">
      <input
        type="checkbox"
        {...input}
        onChange={event => onChange?.(event.currentTarget.checked)}
      />
      <span>{children}</span>
    </label>
  );
}
