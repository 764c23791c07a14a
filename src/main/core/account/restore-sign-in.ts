import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AuthService } from '../../services/account/auth-service.ts';
import { log } from '../../services/log/log.ts';

/** An open keyring answers at once; a locked one asks the user, who must see the window by then. */
const KEYRING_PATIENCE_MS = 2000;

/** Settles with the stored sign-in, or without it: then it comes once the keyring is unlocked. */
export async function restoreSignIn(auth: AuthService): Promise<void> {
  const restored = auth.restore().then(
    () => true,
    error => {
      log(`stored sign-in not restored: ${messageOf(error)}`);
      return true;
    },
  );
  const waiting = new AbortController();
  const limit = pause(KEYRING_PATIENCE_MS, false, { signal: waiting.signal }).catch(() => false);
  if (await Promise.race([restored, limit])) waiting.abort();
  else log('start: the keyring is still locked; the sign-in follows when it opens');
}
