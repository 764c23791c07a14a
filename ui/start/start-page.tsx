import type { ReactNode } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { AppProvider, useApp, useStore } from '../app/app-context.tsx';
import emblem from '../emblem.svg';
import { ToastHost } from '../frame/toast-host.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { Dot } from '../kit/status-marks.tsx';
import './start-page.css';
import { useStartedApp } from './use-started-app.ts';

interface StartPageProps {
  readonly t: Translator;
  readonly starting: Promise<AppCore>;
}

/** What a new user sees first: whether the application stands behind the window, and who uses it. */
export function StartPage({ t, starting }: StartPageProps) {
  const started = useStartedApp(starting);
  return (
    <main className="start-page">
      <img src={emblem} alt="" />
      <h1>{t('onboarding.welcome.eyebrow')}</h1>
      <p>{t('onboarding.welcome.text')}</p>
      {started.kind === 'starting' && <State mark={<Spinner />}>{t('boot.starting')}</State>}
      {started.kind === 'failed' && (
        <State mark={<Dot tone="err" />}>
          {t('boot.failedTitle')}. {t('boot.failedHint')}
        </State>
      )}
      {started.kind === 'ready' && (
        <AppProvider value={{ app: started.app }}>
          <ToastHost>
            <ReadyState t={t} />
          </ToastHost>
        </AppProvider>
      )}
    </main>
  );
}

function ReadyState({ t }: { readonly t: Translator }) {
  const { version } = useApp();
  const auth = useStore(state => state.auth);
  const texts = READY_TEXTS[t.language];
  return (
    <>
      <State mark={<Dot tone="ok" />}>
        {texts.ready}
        <br />
        {auth.kind === 'signed-in' ? texts.signedIn(auth.user.name) : texts.signedOut}
      </State>
      <p className="version">
        {t('settings.about.version')} {version}
      </p>
    </>
  );
}

function State({ mark, children }: { readonly mark: ReactNode; readonly children: ReactNode }) {
  return (
    <p className="state" role="status">
      {mark}
      <span>{children}</span>
    </p>
  );
}

/** Only this version says so: they go with the first real screen. */
const READY_TEXTS = {
  ru: {
    ready: 'Всё готово к работе. Задачи появятся в следующей версии.',
    signedIn: (name: string) => `Вы вошли как ${name}.`,
    signedOut: 'Вход в аккаунт не выполнен.',
  },
  en: {
    ready: 'Everything is up and running. Tasks come with the next version.',
    signedIn: (name: string) => `You are signed in as ${name}.`,
    signedOut: 'You are not signed in.',
  },
} as const;
