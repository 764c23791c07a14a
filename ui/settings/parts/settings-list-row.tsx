import type { ReactNode } from 'react';
import './settings-list-row.css';

interface SettingsListRowProps {
  readonly name: string;
  /** Beside the name. */
  readonly mark?: ReactNode;
  readonly description: ReactNode;
  readonly metadata?: ReactNode;
  /** What there is to say about it right now. */
  readonly notice?: ReactNode;
  readonly actions: ReactNode;
}

/** Something that can be added, with all that tells whether to. */
export function SettingsListRow(props: SettingsListRowProps) {
  const { name, mark, description, metadata, notice, actions } = props;
  return (
    <li className="settings-list-row">
      <span className="settings-list-letter" aria-hidden="true">
        {[...name][0]?.toUpperCase()}
      </span>
      <div className="settings-list-text">
        <div className="settings-list-name">
          <span>{name}</span>
          {mark}
        </div>
        <p>{description}</p>
        {metadata && <div className="settings-list-metadata">{metadata}</div>}
      </div>
      <div className="settings-list-actions">{actions}</div>
      {notice && <div className="settings-list-notice">{notice}</div>}
    </li>
  );
}
