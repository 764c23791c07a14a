import type { ReactNode } from 'react';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import './option-card.css';

interface OptionCardProps {
  readonly on: boolean;
  readonly icon?: IconName | undefined;
  readonly title: ReactNode;
  readonly desc?: ReactNode;
  readonly badge?: ReactNode;
  readonly disabled?: boolean;
  /** -1 where the group leads to its cards by the arrow keys. */
  readonly tabIndex?: number;
  readonly onClick: () => void;
}

/** One answer among a few that need explaining. Its owner is the radio group. */
export function OptionCard({
  on,
  icon,
  title,
  desc,
  badge,
  disabled = false,
  tabIndex,
  onClick,
}: OptionCardProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a card holds more than an input can
    <button
      type="button"
      role="radio"
      aria-checked={on}
      className={classNames('option', on && 'is-on')}
      disabled={disabled}
      tabIndex={tabIndex}
      onClick={onClick}
    >
      {icon && <Icon name={icon} size={18} className="option-icon" />}
      <span className="option-main">
        <span className="option-title">
          {title}
          {badge}
        </span>
        {desc && <span className="option-desc">{desc}</span>}
      </span>
    </button>
  );
}
