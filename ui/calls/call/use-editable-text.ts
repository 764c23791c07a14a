import { useState } from 'react';

export interface EditableText {
  readonly text: string;
  change(value: string): void;
  blur(): void;
}

/**
 * The text of a field that is saved while the user types. `source` is what is stored, `shown` what
 * stands for it; `busy`: something is being saved. After that the field shows what is stored.
 */
export function useEditableText(source: string, shown: string, busy: boolean): EditableText {
  const [typed, setTyped] = useState<string | null>(null);
  const [left, setLeft] = useState(false);
  const [seen, setSeen] = useState({ source, shown, busy });
  if (seen.source !== source || seen.shown !== shown || seen.busy !== busy) {
    setSeen({ source, shown, busy });
    // Whoever has emptied the field is about to write something else.
    const isOther = typed !== null && typed.trim() !== '' && typed.trim() !== source;
    if (!busy && (left || isOther)) setTyped(null);
  }
  return {
    text: typed ?? shown,
    change(value) {
      setLeft(false);
      setTyped(value);
    },
    blur() {
      setLeft(true);
      if (!busy) setTyped(null);
    },
  };
}
