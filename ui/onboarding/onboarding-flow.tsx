/** The introduction for new users. It takes the whole window, one step at a time. */
import { type KeyboardEvent, useEffect, useRef, useSyncExternalStore } from 'react';
import {
  hasOsPermissions,
  type OnboardingStep,
  onboardingStage,
  onboardingStages,
} from '../../src/domain/onboarding/onboarding.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { OnboardingFooter } from './onboarding-footer.tsx';
import { ReadyStep } from './steps/ready-step.tsx';
import { StepContent } from './steps/step-content.tsx';
import './onboarding-flow.css';

export default function OnboardingFlow() {
  const step = useStore(({ ui }) => ui.onboarding ?? 'welcome');
  const main = useRef<HTMLDivElement>(null);
  const calm = useReducedMotion();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins at its heading
  useEffect(() => {
    main.current?.scrollTo(0, 0);
    main.current?.querySelector('h1')?.focus({ preventScroll: true });
  }, [step]);
  const flow = useRef<HTMLDivElement>(null);
  /** The heading has the focus at first: Enter there is for the main button. */
  function goOn({ key, repeat, target }: KeyboardEvent) {
    if (key !== 'Enter' || repeat || !(target instanceof HTMLHeadingElement)) return;
    flow.current?.querySelector<HTMLButtonElement>('.btn-primary:enabled')?.click();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key is that of a button in it
    <div ref={flow} className="onboarding" onKeyDown={goOn}>
      <Stages step={step} />
      <div ref={main} className="onboarding-main">
        {step === 'ready' ? <ReadyStep calm={calm} /> : <StepContent key={step} step={step} />}
      </div>
      {step !== 'ready' && <OnboardingFooter step={step} />}
    </div>
  );
}

function Stages({ step }: { readonly step: OnboardingStep }) {
  const t = useT();
  const stages = onboardingStages(
    useStore(state => hasOsPermissions(state.onboarding.permissions)),
  );
  const current = stages.indexOf(onboardingStage(step));
  return (
    <ol className="onboarding-stages" aria-label={t('onboarding.title')}>
      {stages.map((stage, index) => (
        <li
          key={stage}
          className={index < current ? 'is-done' : undefined}
          aria-current={index === current ? 'step' : undefined}
        >
          <span className="onboarding-stage-mark" aria-hidden="true">
            {index < current ? <Icon name="check" size={12} /> : index + 1}
          </span>
          {t(`onboarding.stage.${stage}`)}
        </li>
      ))}
    </ol>
  );
}

/** Whether the system asks for it; followed while the screen is shown. */
function useReducedMotion(): boolean {
  return useSyncExternalStore(
    changed => {
      const preference = matchMedia('(prefers-reduced-motion: reduce)');
      preference.addEventListener('change', changed);
      return () => preference.removeEventListener('change', changed);
    },
    () => matchMedia('(prefers-reduced-motion: reduce)').matches,
  );
}
