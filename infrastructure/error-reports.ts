/** Tells the main process what failed in this page. Reporting never adds a failure of its own. */
import {
  type RENDERER_REPORT_KINDS,
  RENDERER_REPORT_LIMITS,
} from '../src/shared/error-reports/window-reports.ts';
import { cutWithEllipsis } from '../src/shared/plain-text.ts';
import type { PageErrorReport } from '../src/shared/ports-api.ts';

type ReportKind = (typeof RENDERER_REPORT_KINDS)[number];
type SendReport = (report: PageErrorReport) => void;

export function errorReport(
  kind: ReportKind,
  thrown: unknown,
  componentStack?: string | null,
): PageErrorReport {
  const { name, message, stack } = factsOf(thrown);
  return {
    kind,
    name: within('name', name),
    message: within('message', message),
    stack: within('stack', stack),
    ...(componentStack && { componentStack: within('componentStack', componentStack) }),
  };
}

/** A window that nobody listens to has nothing to send with. */
export function reportError(send: SendReport | undefined, thrown: unknown): void {
  sendSafely(send, 'error', thrown);
}

export function reportReactError(
  send: SendReport | undefined,
  thrown: unknown,
  componentStack?: string | null,
): void {
  sendSafely(send, 'react', thrown, componentStack);
}

/** Reports what nobody caught, until the returned function is called. */
export function installErrorReporting(target: EventTarget, send: SendReport): () => void {
  const onError = (event: Event) => {
    if (event instanceof ErrorEvent) sendSafely(send, 'error', event.error ?? event.message);
  };
  const onRejection = (event: Event) => {
    if (event instanceof PromiseRejectionEvent) sendSafely(send, 'rejection', event.reason);
  };
  target.addEventListener('error', onError);
  target.addEventListener('unhandledrejection', onRejection);
  return () => {
    target.removeEventListener('error', onError);
    target.removeEventListener('unhandledrejection', onRejection);
  };
}

function sendSafely(
  send: SendReport | undefined,
  kind: ReportKind,
  thrown: unknown,
  componentStack?: string | null,
): void {
  try {
    send?.(errorReport(kind, thrown, componentStack));
  } catch (failure) {
    console.warn('a failure could not be reported', failure);
  }
}

function factsOf(thrown: unknown) {
  if (thrown instanceof Error) {
    const { name, message, stack } = thrown;
    return { name: name || 'Error', message, stack: typeof stack === 'string' ? stack : '' };
  }
  if (typeof thrown === 'string') return { name: 'Error', message: thrown, stack: '' };
  const type = thrown === null ? 'null' : typeof thrown;
  return { name: `Non-Error ${type}`, message: '', stack: '' };
}

function within(field: keyof typeof RENDERER_REPORT_LIMITS, value: unknown): string {
  return cutWithEllipsis(String(value), RENDERER_REPORT_LIMITS[field]);
}
