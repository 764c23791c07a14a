import type { ReactNode } from 'react';
import { classNames } from './class-names.ts';
import './switch.css';

interface SwitchProps {
  readonly checked: boolean;
  readonly onChange: (next: boolean) => void;
  readonly label: string;
  readonly description?: ReactNode;
  readonly disabled?: boolean;
  readonly id?: string | undefined;
  readonly className?: string;
  readonly title?: string | undefined;
  /** In place of the label and its description. */
  readonly children?: ReactNode;
}

/** A row that can be pressed anywhere. The owner keeps the state. */
export function Switch({
  checked,
  onChange,
  label,
  description,
  disabled = false,
  id,
  className = 'switch-row',
  title,
  children,
}: SwitchProps) {
  return (
    <label className={classNames(className, disabled && 'is-disabled')} title={title}>
      {children ?? (
        <span className="switch-text">
          <span className="switch-label">{label}</span>
          {description && <span className="switch-desc">{description}</span>}
        </span>
      )}
      <button
        type="button"
        role="switch"
        id={id}
        aria-checked={checked}
        aria-label={label}
        disabled={disabled}
        className={classNames('switch', checked && 'is-on')}
        onClick={() => onChange(!checked)}
      />
    </label>
  );
}
