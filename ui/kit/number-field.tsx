import { type KeyboardEvent, useState } from 'react';
import { TextField } from './text-field.tsx';

interface NumberFieldProps {
  readonly label: string;
  readonly value: number | undefined;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly accepts: (value: number) => boolean;
  readonly onChange: (value: number | undefined) => void;
}

/**
 * Takes a number while it is typed: "0." is on its way to one, and the comma of a Russian keyboard
 * is as good as a point. What can't become an accepted number isn't written at all.
 */
export function NumberField(props: NumberFieldProps) {
  const { label, value, min, max, step, accepts, onChange } = props;
  const [text, setText] = useState(value === undefined ? '' : String(value));

  const write = (typed: string) => {
    const written = typed.trim().replace(',', '.');
    const number = Number(written);
    const isBegun = written === '' || written === '.';
    if (!isBegun && !(/^[\d.]+$/.test(written) && accepts(number))) return;
    setText(typed.trim());
    onChange(isBegun ? undefined : number);
  };
  const stepByKey = (event: KeyboardEvent) => {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    const next = value === undefined ? min : value + direction * step;
    write(String(Number(Math.min(max, Math.max(min, next)).toFixed(2))));
  };

  return (
    <TextField
      label={label}
      inputMode="decimal"
      value={text}
      onChange={event => write(event.target.value)}
      onKeyDown={stepByKey}
      onBlur={() => setText(value === undefined ? '' : String(value))}
    />
  );
}
