import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ArtCard, ArtFileCard } from './art-parts.tsx';

const PLAN = [1, 2, 3, 4] as const;

/** A task from its request to its file. */
export function OnboardingWelcomeArt() {
  const t = useT();
  return (
    <ArtCard className="art-chat">
      <p className="art-request">{t('onboarding.art.welcome.prompt')}</p>
      <small>{t('onboarding.art.agent')}</small>
      <div className="art-plan">
        <div className="art-head">
          <b>{t('onboarding.art.plan')}</b>
          <small>{t('onboarding.art.planCount')}</small>
        </div>
        {PLAN.map(step => (
          <span key={step} className="art-plan-line">
            <span className="art-check">
              <Icon name="check" size={10} />
            </span>
            {t(`onboarding.art.welcome.plan${step}`)}
          </span>
        ))}
      </div>
      <ArtFileCard
        icon="table"
        tone="ok"
        name={t('onboarding.art.welcome.file')}
        meta={t('onboarding.art.welcome.fileMeta')}
      />
    </ArtCard>
  );
}
