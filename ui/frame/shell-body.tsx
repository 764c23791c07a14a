import { lazy, useRef } from 'react';
import { SignInPage } from '../account/sign-in/sign-in-page.tsx';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Suspended } from '../routes/lazy-views.tsx';
import { SettingsMount } from '../settings/settings-mount.tsx';
import { UpdateOverlay } from '../updates/update-overlay.tsx';
import { MainLayout } from './main-layout.tsx';
import { TitleBar } from './title-bar.tsx';
import { ToastHost } from './toast-host.tsx';
import './shell.css';

const OnboardingFlow = lazy(() => import('../onboarding/onboarding-flow.tsx'));

/** The title bar, and under it the user's tasks or the way to them. */
export function ShellBody() {
  const t = useT();
  const signedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  const introduced = useStore(({ ui }) => ui.onboarding === null);
  const body = useRef<HTMLElement>(null);
  return (
    <ToastHost>
      <button type="button" className="shell-skip" onClick={() => body.current?.focus()}>
        {t('shell.skipToContent')}
      </button>
      <TitleBar main={introduced && signedIn} dark={introduced && !signedIn} />
      <main ref={body} id="main" className="shell-body" tabIndex={-1}>
        {introduced ? (
          signedInView(signedIn)
        ) : (
          <Suspended fallback={null}>
            <OnboardingFlow />
          </Suspended>
        )}
      </main>
      <SettingsMount />
      <UpdateOverlay />
    </ToastHost>
  );
}

function signedInView(signedIn: boolean) {
  return signedIn ? <MainLayout /> : <SignInPage />;
}
