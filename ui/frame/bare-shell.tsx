import type { ReactNode } from 'react';
import { hostBridge } from '../../infrastructure/desktop-bridge.ts';
import { bootTranslator, CLIENT_PLATFORM } from '../../src/application/texts/translator.ts';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import { Logo } from '../kit/logo.tsx';
import './caption-buttons.css';
import './shell.css';
import './title-bar.css';

interface BareShellProps {
  /** The page draws the frame of its window. */
  readonly windowControls: boolean;
  readonly children: ReactNode;
}

/** The window without the application: it can be moved and closed whatever happened to the rest. */
export function BareShell({ windowControls, children }: BareShellProps) {
  const t = bootTranslator();
  const isMac = CLIENT_PLATFORM === 'darwin';
  return (
    <div className="shell">
      <header className={classNames('titlebar', isMac && 'titlebar-mac')}>
        <Logo size="sm" />
        {windowControls && !isMac && (
          <div className="caption-buttons">
            <button
              type="button"
              className="caption-btn caption-close"
              aria-label={t('window.close')}
              onClick={() => hostBridge().window.close()}
            >
              <Icon name="x" size={16} />
            </button>
          </div>
        )}
      </header>
      <main className="shell-body">{children}</main>
    </div>
  );
}
