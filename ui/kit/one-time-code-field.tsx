/** Takes the short code of an authenticator, typed or pasted with whatever stands between its digits. */
import type { ComponentProps } from 'react';
import { TextField } from './text-field.tsx';

const DIGITS = 6;

interface OneTimeCodeFieldProps
  extends Pick<ComponentProps<typeof TextField>, 'hint' | 'error' | 'onKeyDown' | 'disabled'> {
  readonly label: string;
  readonly value: string;
  readonly onValue: (digits: string) => void;
}

export function OneTimeCodeField({ value, onValue, ...field }: OneTimeCodeFieldProps) {
  return (
    <TextField
      {...field}
      inputMode="numeric"
      autoComplete="one-time-code"
      autoFocus
      value={value}
      onChange={({ target }) => onValue(target.value.replaceAll(/\D/g, '').slice(0, DIGITS))}
    />
  );
}
