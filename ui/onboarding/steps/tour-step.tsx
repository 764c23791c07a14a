/** The pages of the tour: what the application does, point by point. */
import type { ReactNode } from 'react';
import type { ClientPlatform } from '../../../src/application/ports/capabilities.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { OnboardingCodeArt } from '../art/code-art.tsx';
import { OnboardingDecisionsArt } from '../art/decisions-art.tsx';
import { OnboardingSandboxArt } from '../art/sandbox-art.tsx';
import { OnboardingScheduledArt } from '../art/scheduled-art.tsx';
import { OnboardingTasksArt } from '../art/tasks-art.tsx';
import { StepCopy } from './step-copy.tsx';
import { TwoColumns } from './two-columns.tsx';

type FeatureTitle = Extract<TextKey, `onboarding.${string}.f${number}.title`>;
type FeatureKey = FeatureTitle extends `${infer Key}.title` ? Key : never;

interface TourPage {
  readonly tone: 'accent' | 'ok' | 'lavender';
  readonly features: readonly (readonly [IconName, FeatureKey])[];
  readonly art: ReactNode;
}

const TOUR_PAGES = {
  tasks: {
    tone: 'accent',
    features: [
      ['fileText', 'onboarding.tasks.f1'],
      ['folder', 'onboarding.tasks.f2'],
      ['globe', 'onboarding.tasks.f3'],
      ['list', 'onboarding.tasks.f4'],
    ],
    art: <OnboardingTasksArt />,
  },
  code: {
    tone: 'accent',
    features: [
      ['book', 'onboarding.code.f1'],
      ['pencil', 'onboarding.code.f2'],
      ['terminal', 'onboarding.code.f3'],
      ['gitBranch', 'onboarding.code.f4'],
    ],
    art: <OnboardingCodeArt />,
  },
  sandbox: {
    tone: 'ok',
    features: [
      ['folder', 'onboarding.sandbox.f1'],
      ['hand', 'onboarding.sandbox.f2'],
      ['globe', 'onboarding.sandbox.f3'],
    ],
    art: <OnboardingSandboxArt />,
  },
  decisions: {
    tone: 'lavender',
    features: [
      ['circleCheck', 'onboarding.decisions.f1'],
      ['clock', 'onboarding.decisions.f2'],
      ['bot', 'onboarding.decisions.f3'],
    ],
    art: <OnboardingDecisionsArt />,
  },
  scheduled: {
    tone: 'accent',
    features: [
      ['clock', 'onboarding.scheduled.f1'],
      ['laptop', 'onboarding.scheduled.f2'],
      ['list', 'onboarding.scheduled.f3'],
    ],
    art: <OnboardingScheduledArt />,
  },
} as const satisfies Record<string, TourPage>;

export function TourStep({ step }: { readonly step: keyof typeof TOUR_PAGES }) {
  const t = useT();
  const { executionPlatform } = useCapabilities();
  const { tone, features, art }: TourPage = TOUR_PAGES[step];
  return (
    <TwoColumns art={art}>
      <StepCopy
        eyebrow={t(`onboarding.${step}.eyebrow`)}
        title={t(`onboarding.${step}.title`)}
        text={t(`onboarding.${step}.text`)}
      >
        <ul className="onboarding-features">
          {features.map(([icon, key]) => (
            <OnboardingFeature
              key={key}
              icon={icon}
              tone={tone}
              title={t(`${key}.title`)}
              text={t(featureText(key, executionPlatform))}
            />
          ))}
        </ul>
      </StepCopy>
    </TwoColumns>
  );
}

/** Where the application waits without a window, each system has a name of its own for. */
function featureText(key: FeatureKey, platform: ClientPlatform): TextKey {
  return key === 'onboarding.scheduled.f2' ? `${key}.text.${platform}` : `${key}.text`;
}

interface OnboardingFeatureProps {
  readonly icon: IconName;
  readonly tone: TourPage['tone'];
  readonly title: string;
  readonly text: string;
}

export function OnboardingFeature({ icon, tone, title, text }: OnboardingFeatureProps) {
  return (
    <li className="onboarding-feature">
      <span className={`onboarding-feature-icon is-${tone}`}>
        <Icon name={icon} size={18} />
      </span>
      <div>
        <h2>{title}</h2>
        <p>{text}</p>
      </div>
    </li>
  );
}
