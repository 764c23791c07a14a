import { useT } from '../app/use-t.ts';
import { Chip } from '../kit/chip.tsx';
import { Icon } from '../kit/icon.tsx';
import './plan-chip.css';

interface PlanChipProps {
  readonly planning: boolean;
  /** Why that can't be changed now. */
  readonly blocked: string | undefined;
  readonly onToggle: () => void;
}

/** Switches plan mode. While that is on, a cross shows the way out. */
export function PlanChip({ planning, blocked, onToggle }: PlanChipProps) {
  const t = useT();
  return (
    <Chip
      icon="list"
      className="plan-chip"
      caret={false}
      on={planning}
      aria-pressed={planning}
      disabled={blocked !== undefined}
      title={blocked ?? t(planning ? 'composer.plan.leave' : 'composer.plan.enter')}
      onClick={onToggle}
    >
      {t('composer.plan')}
      {planning && <Icon name="x" size={14} />}
    </Chip>
  );
}
