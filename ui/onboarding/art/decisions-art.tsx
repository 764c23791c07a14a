import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Badge } from '../../kit/status-marks.tsx';
import { ArtCard } from './art-parts.tsx';

const OPTIONS = [1, 2, 3] as const;

/** A question that waits, with its ready answers. */
export function OnboardingDecisionsArt() {
  const t = useT();
  return (
    <>
      <div className="art-head art-waiting">
        <span>
          <b>{t('onboarding.art.decisions.minutes')}</b> {t('onboarding.art.decisions.waiting')}
        </span>
        <span>
          <b>2</b> {t('onboarding.art.decisions.open')}
        </span>
      </div>
      <ArtCard className="art-decision">
        <div className="art-head">
          <small>{t('onboarding.art.decisions.meta')}</small>
          <small>{t('onboarding.art.decisions.waitingFor')}</small>
        </div>
        <b>{t('onboarding.art.decisions.question')}</b>
        <small>{t('onboarding.art.decisions.context')}</small>
        {OPTIONS.map(option => (
          <span key={option} className={classNames('art-option', option === 1 && 'is-chosen')}>
            {t(`onboarding.art.decisions.opt${option}`)}
            {option === 1 && (
              <Badge tone="accent">{t('onboarding.art.decisions.recommended')}</Badge>
            )}
          </span>
        ))}
        <span className="art-field">{t('onboarding.art.decisions.own')}</span>
      </ArtCard>
    </>
  );
}
