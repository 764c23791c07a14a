import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ArtCard, ArtChip, ArtFileCard } from './art-parts.tsx';

/** A request with its folder, and what became of it. */
export function OnboardingTasksArt() {
  const t = useT();
  return (
    <>
      <ArtCard className="art-composer">
        <p>{t('onboarding.art.tasks.prompt')}</p>
        <div className="art-row">
          <ArtChip icon="paperclip" />
          <ArtChip icon="folder">{t('onboarding.art.tasks.folder')}</ArtChip>
          <small className="art-end">Sonnet 4.5</small>
          <span className="art-send">
            <Icon name="arrowUp" size={16} />
          </span>
        </div>
      </ArtCard>
      <ArtCard className="art-row art-step">
        <Icon name="eye" />
        {t('onboarding.art.tasks.step1')}
      </ArtCard>
      <ArtCard className="art-row art-step">
        <Icon name="layers" />
        {t('onboarding.art.tasks.step2')}
      </ArtCard>
      <ArtFileCard
        icon="monitor"
        tone="warn"
        name={t('onboarding.art.tasks.file')}
        meta={t('onboarding.art.tasks.fileMeta')}
      />
    </>
  );
}
