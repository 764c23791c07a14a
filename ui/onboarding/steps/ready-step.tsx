import { useState } from 'react';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Fireworks } from '../fireworks/fireworks.tsx';

interface ReadyStepProps {
  /** The user wants nothing to move. */
  readonly calm: boolean;
}

export function ReadyStep({ calm }: ReadyStepProps) {
  const { onboarding } = useApp();
  const t = useT();
  const [fired, setFired] = useState(1);
  const mark = <Icon name="check" size={40} />;
  return (
    <div className="onboarding-ready">
      {!calm && <Fireworks key={fired} />}
      {calm ? (
        <span className="onboarding-ready-mark">{mark}</span>
      ) : (
        <button
          type="button"
          className="onboarding-ready-mark"
          aria-label={t('onboarding.ready.replay')}
          onClick={() => setFired(fired + 1)}
        >
          {mark}
        </button>
      )}
      <h1 tabIndex={-1}>{t('onboarding.ready.title')}</h1>
      <Button
        variant="primary"
        size="lg"
        iconRight="arrowRight"
        onClick={() => onboarding.finishOnboarding()}
      >
        {t('onboarding.ready.open')}
      </Button>
    </div>
  );
}
