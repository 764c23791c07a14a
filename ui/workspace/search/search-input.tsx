import type { ComponentProps } from 'react';

interface SearchInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** Absent where a label stands around the field. */
  readonly label?: string;
  readonly value: string;
  readonly invalid?: boolean;
  readonly onChange: (value: string) => void;
}

/** Takes words as they are: nothing corrects or completes them. */
export function SearchInput({ label, invalid = false, onChange, ...rest }: SearchInputProps) {
  return (
    <input
      {...rest}
      aria-label={label}
      aria-invalid={invalid || undefined}
      spellCheck={false}
      autoComplete="off"
      onChange={event => onChange(event.target.value)}
    />
  );
}
