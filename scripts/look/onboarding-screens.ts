/** The introduction for new users, step by step. */
import {
  nextOnboardingStep,
  type OnboardingStep,
  onboardingSteps,
} from '../../src/domain/onboarding/onboarding.ts';
import type { Road, Screen } from './stage.ts';

export const ONBOARDING_SCREENS: readonly Screen[] = [
  ...onboardingSteps(false).map(step => ({
    name: `onboarding-${step}`,
    open: goesTo(step),
    ...(step === 'signin' && { signedOut: true as const }),
  })),
  { name: 'onboarding-signed-in', open: goesTo('signin') },
];

function goesTo(wanted: OnboardingStep): Road {
  return async ({ app, t }) => {
    await app.evaluate('void (location.hash = "#/onboarding")');
    await app.see(t('onboarding.welcome.title'));
    for (let step: OnboardingStep = 'welcome'; step !== wanted; ) {
      await app.click(t(step === 'welcome' ? 'onboarding.begin' : 'common.next'));
      step = nextOnboardingStep(step, false);
    }
  };
}
