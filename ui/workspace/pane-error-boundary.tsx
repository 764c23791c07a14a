import { Component, type ErrorInfo, type ReactNode } from 'react';
import { hostBridge } from '../../infrastructure/desktop-bridge.ts';
import { reportReactError } from '../../infrastructure/error-reports.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { cutWithEllipsis } from '../../src/shared/plain-text.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { PaneEmpty } from '../kit/empty-state.tsx';

const REASON_MAX = 300;

interface PaneErrorBoundaryProps {
  readonly t: Translator;
  readonly children: ReactNode;
}

interface PaneErrorBoundaryState {
  readonly failure?: { readonly error: unknown } | undefined;
}

/** A pane that can't be drawn leaves the others alone, and can be drawn again. */
export class PaneErrorBoundary extends Component<PaneErrorBoundaryProps, PaneErrorBoundaryState> {
  override readonly state: PaneErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): PaneErrorBoundaryState {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    reportReactError(hostBridge().errors?.report, error, componentStack);
  }

  override render(): ReactNode {
    const { t, children } = this.props;
    const { failure } = this.state;
    if (!failure) return children;
    return (
      <PaneEmpty title={t('workspace.viewFailed')}>
        <Callout tone="err">
          {cutWithEllipsis(errorMessageText(t, failure.error), REASON_MAX)}
        </Callout>
        <Button size="sm" icon="refresh" onClick={() => this.setState({ failure: undefined })}>
          {t('common.retry')}
        </Button>
      </PaneEmpty>
    );
  }
}
