import { type ComponentProps, type ReactNode, useId } from 'react';
import { classNames } from './class-names.ts';
import './field.css';
import './text-area.css';

interface TextAreaProps extends ComponentProps<'textarea'> {
  readonly label: string;
  readonly hint?: string | undefined;
  /** Stands between the label and the text. */
  readonly children?: ReactNode;
}

/** A text of several lines: grows with what is written, up to a height that leaves room for the rest. */
export function TextArea({ label, hint, id, className, children, ...rest }: TextAreaProps) {
  const ownId = useId();
  const inputId = id ?? `ta_${ownId}`;
  const hintId = `${inputId}_hint`;
  return (
    <div className={classNames('field', className)}>
      <label className="field-label" htmlFor={inputId}>
        {label}
      </label>
      {hint && (
        <p className="field-hint" id={hintId}>
          {hint}
        </p>
      )}
      {children}
      <textarea
        {...rest}
        id={inputId}
        className="input text-area"
        aria-describedby={hint ? hintId : undefined}
      />
    </div>
  );
}
