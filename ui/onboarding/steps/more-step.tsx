import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { StepCopy } from './step-copy.tsx';
import { OnboardingFeature } from './tour-step.tsx';

const MORE = [
  ['computer', 'monitor'],
  ['projects', 'folder'],
  ['connectors', 'plug'],
  ['cost', 'coins'],
] as const;

/** The last page of the tour: what else there is, in short. */
export function MoreStep() {
  const t = useT();
  const { localPlace } = useCapabilities();
  return (
    <div className="onboarding-wide">
      <StepCopy
        eyebrow={t('onboarding.more.eyebrow')}
        title={t('onboarding.more.title')}
        text={t('onboarding.more.text')}
      >
        <ul className="onboarding-tiles">
          {MORE.map(
            ([what, icon]) =>
              (what !== 'computer' || localPlace) && (
                <OnboardingFeature
                  key={what}
                  icon={icon}
                  tone="accent"
                  title={t(`onboarding.more.${what}.title`)}
                  text={t(`onboarding.more.${what}.text`)}
                />
              ),
          )}
        </ul>
      </StepCopy>
    </div>
  );
}
