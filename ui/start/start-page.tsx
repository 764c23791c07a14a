import { useEffect, useState } from 'react';
import type { TarnApi } from '../../src/shared/ports-api.ts';
import emblem from '../emblem.svg';
import { text } from '../texts.ts';
import './start-page.css';

type Readiness = 'starting' | 'ready' | 'failed';

/** What a new user sees first. It says that the application stands behind the window, or not. */
export function StartPage({ tarn }: { readonly tarn: TarnApi }) {
  const readiness = useReadiness(tarn);
  return (
    <main className="start-page">
      <img src={emblem} alt="" />
      <h1>{text('start.title')}</h1>
      <p>{text('start.text')}</p>
      <p className={`state is-${readiness}`} role="status">
        {text(`start.${readiness}`)}
      </p>
      <p className="version">{text('start.version', { version: tarn.version })}</p>
    </main>
  );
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
