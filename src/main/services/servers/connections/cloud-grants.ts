/** The short leave with which this computer uses a region of the managed cloud. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';

/** A grant is renewed this long before it ends. */
export const CLOUD_RENEWAL_LEAD_MS = 60_000;
const CLOUD_GRANT_MS = 15 * 60_000;

/** Not for a grant that would have to be renewed at once, or that lasts longer than any should. */
export function isGrantWindow(expiresAt: number): boolean {
  const remaining = expiresAt - Date.now();
  return remaining > CLOUD_RENEWAL_LEAD_MS && remaining <= CLOUD_GRANT_MS;
}

export function assertGrantWindow(expiresAt: number): void {
  if (!isGrantWindow(expiresAt)) throw new VerdalError('remote-cloud-scoped-grant-required');
}
