import { useEffect, useRef } from 'react';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import type { CommandPopup } from './use-command-popup.ts';
import './slash-command-popup.css';

interface SlashCommandPopupProps {
  readonly id: string;
  readonly popup: CommandPopup;
}

/** The list over the message field. The focus stays in the field, whose keys move through it. */
export function SlashCommandPopup({ id, popup }: SlashCommandPopupProps) {
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  const { matching, active } = popup;

  useEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: 'nearest' });
  }, [active]);

  return (
    <div
      ref={list}
      id={id}
      className="command-popup"
      role="listbox"
      aria-label={t('settings.commands')}
      tabIndex={-1}
      onMouseDown={event => event.preventDefault()}
    >
      {matching.map((command, index) => (
        <button
          key={command.id}
          id={`${id}-${index}`}
          type="button"
          className="command-popup-option"
          role="option"
          aria-selected={index === active}
          tabIndex={-1}
          onMouseMove={() => index !== active && popup.move(index)}
          onClick={() => popup.pick(index)}
        >
          <Icon name="terminal" />
          <span className="command-popup-name">/{command.name}</span>
          <span className="command-popup-description">{command.description}</span>
        </button>
      ))}
    </div>
  );
}
