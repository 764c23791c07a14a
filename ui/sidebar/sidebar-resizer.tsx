/** The frame of the expanded sidebar, as wide as the user has dragged it. */
import { type ReactNode, useRef, useState } from 'react';
import { clampSidebarWidth, SIDEBAR_WIDTH } from '../../src/application/app/default-settings.ts';
import { useHomeApp, useHomeStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { useResizeHandle } from '../kit/resize-handle.ts';

export function SidebarResizer({ children }: { readonly children: ReactNode }) {
  const t = useT();
  const home = useHomeApp();
  const panel = useRef<HTMLElement>(null);
  const stored = useHomeStore(state => clampSidebarWidth(state.settings.sidebarWidth));
  const [shown, setShown] = useState({ stored, width: stored });
  if (shown.stored !== stored) setShown({ stored, width: stored });
  const { laidOutWidth, ...handlers } = useResizeHandle({
    width: shown.width,
    panel,
    direction: 1,
    clamp: clampSidebarWidth,
    onChange: width => setShown({ stored, width }),
    onCommit(sidebarWidth) {
      if (sidebarWidth !== stored) home.settings.patchSettings({ sidebarWidth });
    },
  });
  return (
    <nav ref={panel} className="sidebar" aria-label={t('nav.menu')} style={{ width: shown.width }}>
      {children}
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved */}
      <div
        role="separator"
        className="resize-handle"
        tabIndex={0}
        aria-label={t('chats.resize')}
        aria-orientation="vertical"
        aria-valuemin={SIDEBAR_WIDTH.min}
        aria-valuemax={SIDEBAR_WIDTH.max}
        aria-valuenow={laidOutWidth}
        {...handlers}
      />
    </nav>
  );
}
