import { useEffect, useState } from 'react';
import type { RateLimit } from '../../src/application/tasks/status-banners.ts';
import { useT } from '../app/use-t.ts';

const SECOND = 1000;

/** Counts down to the moment from which the router takes requests again. */
export function RateLimitCountdown({ status }: { readonly status: RateLimit }) {
  const t = useT();
  const [now, setNow] = useState(Date.now);
  const remaining = Math.max(0, status.retryAt - now);
  useEffect(() => {
    if (remaining === 0) return;
    const timer = setTimeout(() => setNow(Date.now()), remaining % SECOND || SECOND);
    return () => clearTimeout(timer);
  }, [remaining]);
  if (remaining === 0) return t('banner.rateLimitElapsed');
  const seconds = Math.ceil(remaining / SECOND);
  return <span role="timer">{t('banner.rateLimited', { seconds })}</span>;
}
