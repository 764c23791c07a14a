/** What each step says, and the picture beside it. */
import { isPermissionKey, type OnboardingStep } from '../../../src/domain/onboarding/onboarding.ts';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { PermissionsOverview } from '../art/permissions-overview.tsx';
import { OnboardingWelcomeArt } from '../art/welcome-art.tsx';
import { MoreStep } from './more-step.tsx';
import { PermissionStep } from './permission-step.tsx';
import { SignInStep } from './sign-in-step.tsx';
import { StepCopy } from './step-copy.tsx';
import { TourStep } from './tour-step.tsx';
import { TwoColumns } from './two-columns.tsx';

export function StepContent({ step }: { readonly step: Exclude<OnboardingStep, 'ready'> }) {
  if (isPermissionKey(step)) return <PermissionStep permission={step} />;
  switch (step) {
    case 'welcome':
      return <WelcomeStep />;
    case 'more':
      return <MoreStep />;
    case 'signin':
      return <SignInStep />;
    case 'permissions':
      return <PermissionsStep />;
    default:
      return <TourStep step={step} />;
  }
}

function WelcomeStep() {
  const t = useT();
  return (
    <TwoColumns art={<OnboardingWelcomeArt />}>
      <StepCopy
        large
        eyebrow={t('onboarding.welcome.eyebrow')}
        title={t('onboarding.welcome.title')}
        text={t('onboarding.welcome.text')}
      >
        <p className="onboarding-note">{t('onboarding.welcome.note')}</p>
      </StepCopy>
    </TwoColumns>
  );
}

function PermissionsStep() {
  const t = useT();
  return (
    <TwoColumns art={<PermissionsOverview />}>
      <StepCopy
        eyebrow={t('onboarding.permissions.eyebrow')}
        title={t('onboarding.permissions.title')}
        text={t('onboarding.permissions.text')}
      >
        <Callout>{t('onboarding.permissions.note')}</Callout>
      </StepCopy>
    </TwoColumns>
  );
}
