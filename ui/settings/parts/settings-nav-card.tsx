import type { ReactNode } from 'react';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import './settings-nav-card.css';

interface SettingsNavCardProps {
  readonly icon: IconName;
  readonly label: string;
  /** How things stand there. */
  readonly description: ReactNode;
  readonly onClick: () => void;
}

/** Leads to where more is set than fits on the page. */
export function SettingsNavCard({ icon, label, description, onClick }: SettingsNavCardProps) {
  return (
    <button type="button" className="settings-nav-card" onClick={onClick}>
      <Icon name={icon} />
      <span className="setting-text">
        <span className="setting-label">{label}</span>
        <span className="setting-hint">{description}</span>
      </span>
      <Icon name="chevronRight" />
    </button>
  );
}
