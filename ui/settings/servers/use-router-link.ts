import { useEffect, useRef, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../src/domain/servers/remote-connections.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useInterval } from '../../app/use-interval.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';

/** The user is allowing it in the browser meanwhile. */
const AUTHORIZING_PERIOD_MS = 1500;

export interface RouterLink {
  readonly router: RemoteRouterState | null;
  readonly status: RemoteRouterState['status'];
  readonly busy: boolean;
  readonly error: string | null;
  /** The last thing done was to bring the server's models up to date. */
  readonly refreshed: boolean;
  link(): void;
  refresh(): void;
  cancel(): void;
  /** Asks the user first. */
  unlink(): void;
}

/** Whether a server may use the account's models. It is asked only while `active`. */
export function useRouterLink(connection: RemoteConnectionInfo, active: boolean): RouterLink {
  const { id } = connection;
  const { servers } = useApp();
  const t = useT();
  const action = useAction();
  const newest = useRef(0);
  const [refreshed, setRefreshed] = useState(false);

  // Whatever came last is shown: what the server's record says, or an answer given since.
  const published = connection.router ?? null;
  const publishedText = JSON.stringify(published);
  const latestPublished = useRef(publishedText);
  useEffect(() => {
    latestPublished.current = publishedText;
  });
  const [answer, setAnswer] = useState({ state: published, after: publishedText });
  const router = answer.after === publishedText ? answer.state : published;
  const show = (state: RemoteRouterState) => setAnswer({ state, after: latestPublished.current });

  const status = router?.status ?? 'unlinked';
  const isReading = active && !action.busy;
  const read = useResource(
    isReading
      ? async signal => {
          const state = await servers.routerState(id);
          if (!signal.aborted) show(state);
        }
      : null,
    [id, publishedText],
  );
  useInterval(() => !read.loading && read.reload(), AUTHORIZING_PERIOD_MS, {
    enabled: isReading && status === 'authorizing',
  });

  const act = (call: () => Promise<RemoteRouterState>, isRefresh = false) => {
    const own = ++newest.current;
    setRefreshed(false);
    void action.run(async () => {
      try {
        const state = await call();
        if (own !== newest.current) return;
        show(state);
        setRefreshed(isRefresh && state.status === 'linked');
      } catch (error) {
        if (own === newest.current) throw error;
      }
    });
  };

  return {
    router,
    status,
    busy: action.busy,
    error: action.error ?? (read.error === null ? null : errorMessageText(t, read.error)),
    refreshed,
    link: () => act(() => servers.linkRouter(id)),
    refresh: () => act(() => servers.refreshRouter(id), true),
    cancel: () => act(() => servers.cancelLinkRouter(id)),
    unlink: () => act(() => servers.unlinkRouter(id)),
  };
}
