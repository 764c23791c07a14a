/** Whether error reports leave this computer at all. */
import { isSafeTransport } from '../loopback.ts';

export interface ErrorReportChoice {
  /** The address of the service that takes the reports. */
  readonly dsn: string | undefined;
  readonly enabledInSettings: boolean;
  readonly production: boolean;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** The environment can stop reports anywhere, and start them in development; the user's no stands. */
export function shouldSendErrorReports(choice: ErrorReportChoice): boolean {
  if (!isErrorReportAddress(choice.dsn) || !choice.enabledInSettings) return false;
  const wish = choice.env.TARN_TELEMETRY?.trim().toLowerCase() ?? '';
  if (['0', 'false', 'off'].includes(wish)) return false;
  return choice.production || ['1', 'true', 'on'].includes(wish);
}

/** Such an address carries the service's public key as its user and a project number as its path. */
export function isErrorReportAddress(value: string | undefined): value is string {
  const url = value ? URL.parse(value.trim()) : null;
  if (!url || !isSafeTransport(url)) return false;
  return url.username !== '' && /^\/\d+$/.test(url.pathname);
}
