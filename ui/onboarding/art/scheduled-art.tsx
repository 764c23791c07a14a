import { useT } from '../../app/use-t.ts';
import { BrandMark } from '../../kit/brand-mark.tsx';
import { Icon } from '../../kit/icon.tsx';
import { ArtCard, ArtLines } from './art-parts.tsx';

const TASKS = [
  ['t1', 'sun'],
  ['t2', 'chart'],
  ['t3', 'folder'],
] as const;

/** What runs by itself, and how its result is told. */
export function OnboardingScheduledArt() {
  const t = useT();
  return (
    <>
      <ArtCard className="art-row art-notification">
        <BrandMark size={28} />
        <ArtLines
          title={t('onboarding.art.scheduled.toastTitle')}
          text={t('onboarding.art.scheduled.toastText')}
        />
      </ArtCard>
      <ArtCard className="art-schedule">
        <b>{t('onboarding.art.scheduled.list')}</b>
        {TASKS.map(([task, icon]) => (
          <div key={task} className="art-row">
            <span className="art-mark">
              <Icon name={icon} size={18} />
            </span>
            <ArtLines
              title={t(`onboarding.art.scheduled.${task}`)}
              text={t(`onboarding.art.scheduled.${task}s`)}
            />
            <small className="art-end">{t(`onboarding.art.scheduled.${task}n`)}</small>
          </div>
        ))}
      </ArtCard>
    </>
  );
}
