import type { WebTabEvent, WebTabState, WebTabsApi } from '../../shared/web-tabs.ts';

export interface WebPageListener {
  opened(page: number): void;
  changed(state: WebTabState): void;
  /** It could not be opened, or has ended by itself: then without a reason. */
  ended(reason?: unknown): void;
}

/** Opens a page of the web. Gives the function that closes it, also while it opens. */
export function openWebPage(
  webTabs: WebTabsApi,
  url: string,
  listener: WebPageListener,
): () => void {
  let page: number | null = null;
  let isOver = false;
  /** What was told before its number came: some of it may be about this page. */
  const early: WebTabEvent[] = [];
  const hear = (event: WebTabEvent) => {
    if (page === null) early.push(event);
    if (isOver || event.id !== page) return;
    if (event.type === 'updated') return listener.changed(event.tab);
    end();
    listener.ended();
  };
  const stopListening = webTabs.onEvent(hear);
  const end = () => {
    isOver = true;
    stopListening();
  };
  const close = (id: number) => void webTabs.act(id, { kind: 'close' }).catch(() => {});

  webTabs.open(url).then(
    id => {
      if (isOver) return close(id);
      page = id;
      listener.opened(id);
      for (const event of early) hear(event);
    },
    (error: unknown) => {
      if (isOver) return;
      end();
      listener.ended(error);
    },
  );
  return () => {
    if (isOver) return;
    end();
    if (page !== null) close(page);
  };
}
