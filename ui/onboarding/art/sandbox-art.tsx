import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ArtButton, ArtCard, ArtLines } from './art-parts.tsx';

const FOLDERS = [
  ['onboarding.art.sandbox.folder1', 'onboarding.art.sandbox.rw'],
  ['onboarding.art.sandbox.folder2', 'onboarding.art.sandbox.ro'],
] as const;

/** What a task may reach, what it asks for, and what is closed to it. */
export function OnboardingSandboxArt() {
  const t = useT();
  return (
    <>
      <div className="art-boundary">
        <span className="art-boundary-name">
          <Icon name="shield" size={14} />
          {t('onboarding.art.sandbox.boundary')}
        </span>
        <div className="art-folders">
          {FOLDERS.map(([name, access]) => (
            <ArtCard key={name} className="art-row">
              <Icon name="folder" size={18} />
              <ArtLines title={t(name)} text={t(access)} />
            </ArtCard>
          ))}
        </div>
      </div>
      <ArtCard className="art-approval">
        <ArtLines
          title={t('onboarding.art.sandbox.approval')}
          text={t('onboarding.art.sandbox.approvalText')}
        />
        <div className="art-row">
          <ArtButton primary>{t('onboarding.art.sandbox.allowOnce')}</ArtButton>
          <ArtButton>{t('onboarding.art.sandbox.allowChat')}</ArtButton>
          <ArtButton>{t('onboarding.art.sandbox.deny')}</ArtButton>
        </div>
      </ArtCard>
      <small className="art-outside">
        <Icon name="lock" size={14} />
        {t('onboarding.art.sandbox.outside')}
      </small>
    </>
  );
}
