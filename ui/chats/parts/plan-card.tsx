/** The steps that the agent means to take, and how far it has come. */
import type { PlanPart, PlanStep } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { PartCard } from './part-card.tsx';
import './plan-card.css';

interface PlanProps {
  readonly part: PlanPart;
  /** The turn that the plan belongs to is still running. */
  readonly live: boolean;
}

type StepState = PlanStep['status'] | 'halted';

const STEP_ICONS = { todo: 'circle', done: 'check', skipped: 'minus', halted: 'stop' } as const;

export function planProgress({ steps }: PlanPart) {
  return { done: steps.filter(({ status }) => status === 'done').length, total: steps.length };
}

export function PlanCard({ part, live }: PlanProps) {
  const t = useT();
  const title = t('chat.plan.title');
  const progress = t('chat.plan.progress', planProgress(part));
  return (
    <PartCard className="plan-card" aria-label={title} icon="list" heading={title} note={progress}>
      <PlanSteps part={part} live={live} />
    </PartCard>
  );
}

export function PlanSteps({ part, live }: PlanProps) {
  return (
    <ol className="plan-steps">
      {part.steps.map(({ text, status }, index) => (
        <Step key={index} text={text} state={status === 'doing' && !live ? 'halted' : status} />
      ))}
    </ol>
  );
}

function Step({ text, state }: { readonly text: string; readonly state: StepState }) {
  const t = useT();
  return (
    <li className={`plan-step is-${state}`}>
      <span className="plan-step-mark">
        {state === 'doing' ? <Spinner /> : <Icon name={STEP_ICONS[state]} size={14} />}
      </span>
      <span className="plan-step-text">{text}</span>
      <span className="sr-only">
        {t(state === 'halted' ? 'chat.plan.halted' : `chat.plan.step.${state}`)}
      </span>
    </li>
  );
}
