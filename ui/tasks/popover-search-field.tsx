import type { KeyboardEvent } from 'react';
import { TextField } from '../kit/text-field.tsx';
import './task-popover.css';

interface PopoverSearchFieldProps {
  readonly label: string;
  readonly query: string;
  readonly onQuery: (query: string) => void;
  /** Enter takes what the search has found first. */
  readonly onFirstResult: () => void;
}

/** Stands over the choices of a popover and has the focus first. */
export function PopoverSearchField({
  label,
  query,
  onQuery,
  onFirstResult,
}: PopoverSearchFieldProps) {
  const takeFirst = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // The focus is back at the anchor before the key is through, and would press it.
    event.preventDefault();
    onFirstResult();
  };
  return (
    <TextField
      icon="search"
      className="task-popover-search"
      value={query}
      placeholder={label}
      aria-label={label}
      spellCheck={false}
      data-autofocus=""
      onChange={event => onQuery(event.target.value)}
      onKeyDown={takeFirst}
    />
  );
}
