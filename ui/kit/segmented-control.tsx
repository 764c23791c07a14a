import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from './class-names.ts';
import './segmented-control.css';

export interface Segment<Value extends string> {
  readonly value: Value;
  readonly label: ReactNode;
  readonly ariaLabel?: string;
  readonly title?: string;
  readonly disabled?: boolean;
}

interface SegmentedControlProps<Value extends string> {
  readonly options: readonly Segment<Value>[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly label: string;
  /** "radio": one choice, moved with the arrow keys. "toggle": buttons that are on or off. */
  readonly mode?: 'radio' | 'toggle';
  readonly disabled?: boolean;
  readonly className?: string;
  readonly itemClassName?: string;
}

export function SegmentedControl<Value extends string>({
  options,
  value,
  onChange,
  label,
  mode = 'radio',
  disabled = false,
  className = 'segmented',
  itemClassName = 'segmented-item',
}: SegmentedControlProps<Value>) {
  const isRadio = mode === 'radio';
  const enabled = disabled ? [] : options.filter(option => !option.disabled);
  const tabStop = enabled.find(option => option.value === value) ?? enabled[0];

  const moveWithKeys = (event: KeyboardEvent<HTMLDivElement>) => {
    const focused = (event.target as Element).closest('[data-value]')?.getAttribute('data-value');
    const next = enabled[indexAfterKey(event.key, focusedIndex(enabled, focused), enabled.length)];
    if (!next) return;
    event.preventDefault();
    for (const segment of event.currentTarget.querySelectorAll<HTMLElement>('[data-value]')) {
      if (segment.dataset.value === next.value) segment.focus();
    }
    onChange(next.value);
  };

  const group = isRadio
    ? { role: 'radiogroup', 'aria-label': label, onKeyDown: moveWithKeys }
    : { role: 'group', 'aria-label': label };
  return (
    <div {...group} className={className}>
      {options.map(option => {
        const isOn = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            data-value={option.value}
            {...(isRadio
              ? { role: 'radio', 'aria-checked': isOn, tabIndex: option === tabStop ? 0 : -1 }
              : { 'aria-pressed': isOn })}
            aria-label={option.ariaLabel}
            title={option.title}
            disabled={disabled || option.disabled}
            className={classNames(itemClassName, isOn && 'is-on')}
            onClick={() => onChange(option.value)}
          >
            {option.label}
          </button>
        );
      })}
    </div>
  );
}

function focusedIndex(enabled: readonly Segment<string>[], value: string | null | undefined) {
  return enabled.findIndex(option => option.value === value);
}

/** -1 for a key that does not move the choice. */
function indexAfterKey(key: string, index: number, count: number): number {
  if (count === 0) return -1;
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  if (key === 'ArrowRight' || key === 'ArrowDown') return (index + 1) % count;
  if (key === 'ArrowLeft' || key === 'ArrowUp') return (Math.max(index, 0) - 1 + count) % count;
  return -1;
}
