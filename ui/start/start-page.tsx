import { useEffect, useState } from 'react';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { TarnApi } from '../../src/shared/ports-api.ts';
import emblem from '../emblem.svg';
import './start-page.css';

type Readiness = 'starting' | 'ready' | 'failed';

interface StartPageProps {
  readonly t: Translator;
  readonly tarn: TarnApi;
}

/** What a new user sees first. It says that the application stands behind the window, or not. */
export function StartPage({ t, tarn }: StartPageProps) {
  const readiness = useReadiness(tarn);
  return (
    <main className="start-page">
      <img src={emblem} alt="" />
      <h1>{t('onboarding.welcome.eyebrow')}</h1>
      <p>{t('onboarding.welcome.text')}</p>
      <p className={`state is-${readiness}`} role="status">
        {stateText(t, readiness)}
      </p>
      <p className="version">{`${t('settings.about.version')} ${tarn.version}`}</p>
    </main>
  );
}

function stateText(t: Translator, readiness: Readiness): string {
  if (readiness === 'starting') return t('boot.starting');
  if (readiness === 'failed') return `${t('boot.failedTitle')}. ${t('boot.failedHint')}`;
  return t.language === 'ru'
    ? 'Всё готово к работе. Задачи появятся в следующей версии.'
    : 'Everything is up and running. Tasks come with the next version.';
}

function useReadiness(tarn: TarnApi): Readiness {
  const [readiness, setReadiness] = useState<Readiness>('starting');
  useEffect(() => {
    let current = true;
    const settle = (next: Readiness) => {
      if (current) setReadiness(next);
    };
    const answer = tarn.ports?.update.state() ?? Promise.reject(new Error('no ports'));
    answer.then(
      () => settle('ready'),
      () => settle('failed'),
    );
    return () => {
      current = false;
    };
  }, [tarn]);
  return readiness;
}
