import { useEffect, useEffectEvent } from 'react';
import type { RemoteServerInfo } from '../../../src/domain/servers/server-features.ts';
import { useApp } from '../../app/app-context.tsx';
import { useInterval } from '../../app/use-interval.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';

const PERIOD_MS = 30_000;

const UPDATE_STATES = {
  current: 'current',
  committed: 'current',
  waiting: 'waiting',
  downloading: 'updating',
  switching: 'updating',
  checking: 'updating',
  failed: 'failed',
  rollback: 'failed',
} as const satisfies Record<RemoteServerInfo['phase'], string>;

/** The server's own version and updates, where it tells them. */
export function ServerUpdate({ connectionId }: { readonly connectionId: string }) {
  const t = useT();
  const { servers, toasts } = useApp();
  const info = useResource(() => servers.serverInfo(connectionId), [connectionId], {
    keep: true,
    scope: connectionId,
  });
  useInterval(() => !info.loading && info.reload(), PERIOD_MS);

  // A server that stays away is told of once, and again only after it was back.
  const isFailed = info.error !== null;
  const report = useEffectEvent(() => toasts.report(info.error));
  useEffect(() => {
    if (isFailed) report();
  }, [isFailed]);

  if (!info.value) return null;
  const { version, target, phase } = info.value;
  return (
    <>
      <dt>{t('remote.update.version')}</dt>
      <dd>{version}</dd>
      <dt>{t('remote.update.label')}</dt>
      <dd title={target ?? undefined}>{t(`remote.update.${UPDATE_STATES[phase]}`)}</dd>
    </>
  );
}
