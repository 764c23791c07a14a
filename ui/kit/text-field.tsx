import { type ComponentProps, useId } from 'react';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import './field.css';

interface TextFieldProps extends ComponentProps<'input'> {
  readonly label?: string | undefined;
  readonly hint?: string | undefined;
  /** What is wrong with the text; takes the place of the hint. */
  readonly error?: string | undefined;
  readonly icon?: IconName | undefined;
}

export function TextField({ label, hint, error, icon, id, className, ...rest }: TextFieldProps) {
  const ownId = useId();
  const inputId = id ?? `tf_${ownId}`;
  const errorId = `${inputId}_err`;
  const hintId = `${inputId}_hint`;
  return (
    <div className={classNames('field', error && 'has-error', className)}>
      {label && (
        <label className="field-label" htmlFor={inputId}>
          {label}
        </label>
      )}
      <div className="field-control">
        {icon && <Icon name={icon} className="field-icon" />}
        <input
          {...rest}
          id={inputId}
          className="input"
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? errorId : hint ? hintId : undefined}
        />
      </div>
      {error ? (
        <p className="field-error" id={errorId} role="alert">
          <Icon name="alertCircle" size={14} /> {error}
        </p>
      ) : (
        hint && (
          <p className="field-hint" id={hintId}>
            {hint}
          </p>
        )
      )}
    </div>
  );
}
