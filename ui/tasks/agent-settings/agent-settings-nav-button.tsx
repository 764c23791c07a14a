import type { ReactNode } from 'react';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';

interface AgentSettingsNavButtonProps {
  readonly icon: IconName;
  readonly label: string;
  readonly disabled?: boolean;
  readonly onClick: () => void;
  /** How things stand there. */
  readonly children?: ReactNode;
}

/** Leads from the panel to where more is set. */
export function AgentSettingsNavButton(props: AgentSettingsNavButtonProps) {
  const { icon, label, disabled = false, onClick, children } = props;
  return (
    <button type="button" className="agent-settings-nav" disabled={disabled} onClick={onClick}>
      <Icon name={icon} />
      <span className="switch-text">
        <span className="switch-label">{label}</span>
        {children && <span className="switch-desc">{children}</span>}
      </span>
      <Icon name="chevronRight" />
    </button>
  );
}
