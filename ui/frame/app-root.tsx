import { lazy, useEffect } from 'react';
import { useApp, useHomeApp, useStore } from '../app/app-context.tsx';
import { PeerControl } from '../computers/control/peer-control.tsx';
import { useHashRoute } from '../routes/hash-route.ts';
import { Suspended } from '../routes/lazy-views.tsx';
import { useDocumentAppearance } from './document-appearance.ts';
import { ShellBody } from './shell-body.tsx';
import { TitleBar } from './title-bar.tsx';
import { WindowCommands } from './window-commands.ts';
import './shell.css';

const StorybookPage = lazy(() => import('../storybook/storybook-page.tsx'));

/** The whole window, and what holds for all of its screens. */
export function AppRoot() {
  useDocumentAppearance();
  useExternalLinks();
  const route = useHashRoute();
  const signedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  useTourOnRoute(route.name === 'onboarding');
  if (route.name === 'storybook') {
    return (
      <div className="shell">
        <TitleBar main={false} />
        <Suspended>
          <StorybookPage />
        </Suspended>
      </div>
    );
  }
  return (
    <PeerControl>
      {peer => (
        <div className="shell">
          <WindowCommands enabled={signedIn || peer !== null} />
          <ShellBody />
        </div>
      )}
    </PeerControl>
  );
}

/** The introduction can be asked for by the address of the page. */
function useTourOnRoute(wanted: boolean): void {
  const app = useHomeApp();
  useEffect(() => {
    if (wanted && app.store.get().ui.onboarding === null) void app.onboarding.restartOnboarding();
  }, [app, wanted]);
}

/** A link to the web opens in the system's browser: the window never leaves its page. */
function useExternalLinks(): void {
  const app = useApp();
  useEffect(() => {
    const open = (event: MouseEvent) => {
      const link = event.target instanceof Element ? event.target.closest('a') : null;
      const address = link?.getAttribute('href');
      // A screen that has taken the click has opened what it stands for.
      if (event.defaultPrevented || !address || !/^https?:/i.test(address)) return;
      event.preventDefault();
      void app.openExternal(address);
    };
    document.addEventListener('click', open);
    return () => document.removeEventListener('click', open);
  }, [app]);
}
