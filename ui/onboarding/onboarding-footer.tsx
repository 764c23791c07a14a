/** The way through the introduction: back, where one is, and on. */
import {
  isPermissionKey,
  isPermissionSettled,
  isTourStep,
  type OnboardingStep,
  TOUR_STEPS,
  type TourStep,
} from '../../src/domain/onboarding/onboarding.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';

interface StepProps {
  readonly step: OnboardingStep;
}

export function OnboardingFooter({ step }: StepProps) {
  const { onboarding } = useApp();
  const t = useT();
  return (
    <footer className="onboarding-footer">
      <div>
        {step !== 'welcome' && (
          <Button variant="ghost" icon="arrowLeft" onClick={() => onboarding.previousOnboarding()}>
            {t('common.back')}
          </Button>
        )}
      </div>
      {isTourStep(step) && <Dots step={step} />}
      <div className="onboarding-way-on">
        <StepButtons step={step} />
      </div>
    </footer>
  );
}

function Dots({ step }: { readonly step: TourStep }) {
  const t = useT();
  const at = TOUR_STEPS.indexOf(step);
  const total = TOUR_STEPS.length;
  return (
    <div
      className="onboarding-dots"
      role="img"
      aria-label={t('onboarding.dots', { n: at + 1, total })}
    >
      {TOUR_STEPS.map((one, index) => (
        <i
          key={one}
          className={classNames(index < at && 'is-done', index === at && 'is-current')}
        />
      ))}
    </div>
  );
}

function StepButtons({ step }: StepProps) {
  const { onboarding } = useApp();
  const t = useT();
  const signedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  const settled = useStore(
    state =>
      isPermissionKey(step) &&
      isPermissionSettled(step, state.onboarding.permissions, state.onboarding.progress),
  );
  if (step === 'permissions') {
    return (
      <>
        <Button variant="ghost" size="lg" onClick={() => onboarding.skipPermissions()}>
          {t('onboarding.permissions.later')}
        </Button>
        <NextButton label={t('onboarding.permissions.begin')} />
      </>
    );
  }
  if (isPermissionKey(step) && !settled) {
    return (
      <Button size="lg" onClick={() => onboarding.skipPermission(step)}>
        {t('onboarding.perm.skip')}
      </Button>
    );
  }
  // Whoever has just signed in goes on with Enter.
  if (step === 'signin') return <NextButton key={String(signedIn)} disabled={!signedIn} focused />;
  return (
    <>
      {isTourStep(step) && step !== 'more' && (
        <Button variant="ghost" size="lg" onClick={() => onboarding.goOnboarding('signin')}>
          {t('onboarding.skipTour')}
        </Button>
      )}
      <NextButton label={step === 'welcome' ? t('onboarding.begin') : undefined} />
    </>
  );
}

interface NextButtonProps {
  readonly label?: string | undefined;
  readonly disabled?: boolean;
  readonly focused?: boolean;
}

function NextButton({ label, disabled = false, focused = false }: NextButtonProps) {
  const { onboarding } = useApp();
  const t = useT();
  return (
    <Button
      variant="primary"
      size="lg"
      iconRight="arrowRight"
      disabled={disabled}
      autoFocus={focused}
      onClick={() => onboarding.nextOnboarding()}
    >
      {label ?? t('common.next')}
    </Button>
  );
}
