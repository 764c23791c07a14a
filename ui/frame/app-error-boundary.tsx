import { Component, type ErrorInfo, type ReactNode } from 'react';
import { hostBridge } from '../../infrastructure/desktop-bridge.ts';
import { reportReactError } from '../../infrastructure/error-reports.ts';
import { BootFailure } from './boot-failure.tsx';

interface AppErrorBoundaryProps {
  readonly children: ReactNode;
}

interface AppErrorBoundaryState {
  readonly failure?: { readonly error: unknown };
}

/** Shows the failure in place of screens that can't be drawn. Only a reload brings them back. */
export class AppErrorBoundary extends Component<AppErrorBoundaryProps, AppErrorBoundaryState> {
  override readonly state: AppErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): AppErrorBoundaryState {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    reportReactError(hostBridge().errors?.report, error, componentStack);
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <BootFailure error={failure.error} /> : this.props.children;
  }
}
