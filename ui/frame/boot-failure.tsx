import { startupCapabilities } from '../../infrastructure/desktop-bridge.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { bootTranslator } from '../../src/application/texts/translator.ts';
import { cutText } from '../../src/shared/plain-text.ts';
import { Button } from '../kit/button.tsx';
import { EmptyState } from '../kit/empty-state.tsx';
import { BareShell } from './bare-shell.tsx';
import './boot-failure.css';

const SHOWN_ERROR_LENGTH = 300;

interface BootFailureProps {
  readonly error?: unknown;
  /** The page was opened without the application behind it. */
  readonly noBridge?: boolean;
}

/** Takes the place of screens that can't be shown. It needs nothing of what may have failed. */
export function BootFailure({ error, noBridge = false }: BootFailureProps) {
  const t = bootTranslator();
  return (
    <BareShell windowControls={!noBridge && startupCapabilities().windowControls}>
      <EmptyState
        className="pane-empty"
        role="alert"
        icon="alertCircle"
        iconSize={22}
        title={t(noBridge ? 'boot.noBridge' : 'boot.failedTitle')}
        hint={t('boot.failedHint')}
      >
        {error !== undefined && (
          <p className="boot-error">{cutText(errorMessageText(t, error), SHOWN_ERROR_LENGTH)}</p>
        )}
        <Button icon="refresh" onClick={() => location.reload()}>
          {t('common.retry')}
        </Button>
      </EmptyState>
    </BareShell>
  );
}
