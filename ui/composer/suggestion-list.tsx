/** What is offered over the message field. The focus stays in the field, whose keys move through it. */
import { type ReactNode, useEffect, useRef } from 'react';
import type { PopupList } from '../../src/application/composer/composer-keys.ts';
import './suggestion-list.css';

interface Suggestion {
  readonly key: string;
  readonly icon: ReactNode;
  readonly name: string;
  readonly description: string;
  readonly title?: string | undefined;
}

interface SuggestionListProps {
  readonly id: string;
  readonly label: string;
  readonly list: PopupList;
  readonly suggestions: readonly Suggestion[];
  /** Said in place of suggestions. */
  readonly note?: string | undefined;
  /** What else can be done, below them. */
  readonly action?: { readonly label: string; readonly run: () => void } | undefined;
}

export function SuggestionList({
  id,
  label,
  list,
  suggestions,
  note,
  action,
}: SuggestionListProps) {
  const box = useRef<HTMLDivElement>(null);
  const { active } = list;

  // biome-ignore lint/correctness/useExhaustiveDependencies: other suggestions begin at their first
  useEffect(() => {
    const option = box.current?.querySelector(`[id="${id}-${active}"]`);
    if (active === 0) box.current?.scrollTo({ top: 0 });
    else option?.scrollIntoView({ block: 'nearest' });
  }, [id, active, suggestions.length]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press here must not take the focus from the field
    <div ref={box} className="suggestion-list" onMouseDown={event => event.preventDefault()}>
      <div id={id} role="listbox" aria-label={label} tabIndex={-1}>
        {suggestions.map(({ key, icon, name, description, title }, index) => (
          <button
            key={key}
            id={`${id}-${index}`}
            type="button"
            className="suggestion"
            role="option"
            aria-selected={index === active}
            tabIndex={-1}
            title={title}
            onMouseMove={() => index !== active && list.move(index)}
            onClick={() => list.pick(index)}
          >
            {icon}
            <span className="suggestion-name">{name}</span>
            <span className="suggestion-description">{description}</span>
          </button>
        ))}
      </div>
      {note && (
        <p className="suggestion-note" role="status">
          {note}
        </p>
      )}
      {action && (
        <button type="button" className="suggestion-action" tabIndex={-1} onClick={action.run}>
          {action.label}
        </button>
      )}
    </div>
  );
}
