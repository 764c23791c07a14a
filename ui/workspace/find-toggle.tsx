import './find-toggle.css';

interface FindToggleProps {
  readonly pressed: boolean;
  readonly label: string;
  readonly onToggle: () => void;
  /** What stands on the button: a letter or two, or a sign. */
  readonly glyph: string;
}

/** Switches one rule of a search on or off. */
export function FindToggle({ pressed, label, onToggle, glyph }: FindToggleProps) {
  return (
    <button
      type="button"
      className="find-toggle"
      aria-label={label}
      aria-pressed={pressed}
      title={label}
      onClick={onToggle}
    >
      {glyph}
    </button>
  );
}
