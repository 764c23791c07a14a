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
  /** Stands behind the field. */
  readonly unit?: string | undefined;
}

export function TextField(props: TextFieldProps) {
  const { label, hint, error, icon, unit, id, className, ...rest } = props;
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
        {unit && <span className="field-unit">{unit}</span>}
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
