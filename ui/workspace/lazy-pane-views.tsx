/** Keeps every pane that was shown: it comes back with its scroll position, open files and text. */
import { type ReactNode, useState } from 'react';
import type { WorkspaceTab } from '../../src/application/workspace/workspace-tabs.ts';
import { useT } from '../app/use-t.ts';
import { Suspended } from '../routes/lazy-views.tsx';
import { PaneErrorBoundary } from './pane-error-boundary.tsx';
import { type ShownPane, shownPane } from './panes.ts';

interface LazyPaneViewsProps {
  readonly shown: boolean;
  readonly tab: WorkspaceTab;
  readonly body: (pane: ShownPane, active: boolean) => ReactNode;
}

export function LazyPaneViews({ shown, tab, body }: LazyPaneViewsProps) {
  const t = useT();
  const [mounted, setMounted] = useState<readonly WorkspaceTab[]>([]);
  if (shown && !mounted.includes(tab)) setMounted([...mounted, tab]);
  return mounted.map(each => {
    const pane = shownPane(each);
    return (
      pane && (
        <section
          key={each}
          className="workspace-view"
          aria-label={t(pane.label)}
          hidden={each !== tab}
        >
          <PaneErrorBoundary t={t}>
            <Suspended>{body(pane, shown && each === tab)}</Suspended>
          </PaneErrorBoundary>
        </section>
      )
    );
  });
}
