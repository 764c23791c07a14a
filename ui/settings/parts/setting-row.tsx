import type { ReactNode } from 'react';
import './setting-row.css';

interface SettingRowProps {
  readonly label: string;
  readonly hint?: string | undefined;
  /** The control. */
  readonly children: ReactNode;
}

/** One setting: what it is on one side, its control on the other. */
export function SettingRow({ label, hint, children }: SettingRowProps) {
  return (
    <div className="setting-row">
      <div className="setting-text">
        <span className="setting-label">{label}</span>
        {hint && <span className="setting-hint">{hint}</span>}
      </div>
      {children}
    </div>
  );
}
