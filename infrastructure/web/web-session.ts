/** Leaves the page for the host's sign-in, or signs out there. */
import { isRecord } from '../../src/shared/unknown-values.ts';
import type { WebConfig } from './web-config.ts';

export async function webSignOut(
  fetchAnswer: typeof fetch,
  { logout }: Pick<WebConfig, 'logout'>,
  pageUrl: string,
  onUnavailable: () => void,
): Promise<void> {
  const response = await fetchAnswer(new URL(logout, pageUrl), {
    method: 'POST',
    credentials: 'same-origin',
  });
  if (response.ok) return;
  const answer: unknown = await response.json().catch(() => null);
  if (response.status === 503 && isRecord(answer) && answer.error === 'sign-out-unavailable') {
    onUnavailable();
  }
  throw new Error(`web-sign-out-failed: ${response.status}`);
}
