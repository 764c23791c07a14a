import {
  CLOUD_BUDGET_MAX,
  type CloudBudgetFields,
} from '../../../src/application/schedules/cloud-budget.ts';
import { useT } from '../../app/use-t.ts';
import { NumberField } from '../../kit/number-field.tsx';
import './cloud-budget-inputs.css';

const LIMITS = [
  { name: 'run', label: 'remote.jobs.taskBudget' },
  { name: 'day', label: 'remote.jobs.dailyBudget' },
] as const;

interface CloudBudgetInputsProps {
  readonly budget: CloudBudgetFields;
  readonly onChange: (budget: CloudBudgetFields) => void;
}

export function CloudBudgetInputs({ budget, onChange }: CloudBudgetInputsProps) {
  const t = useT();
  return (
    <div className="cloud-budget">
      {LIMITS.map(({ name, label }) => (
        <NumberField
          key={name}
          label={t(label)}
          value={budget[name]}
          min={1}
          max={CLOUD_BUDGET_MAX[name]}
          step={1}
          accepts={amount => amount <= CLOUD_BUDGET_MAX[name]}
          onChange={amount => onChange({ ...budget, [name]: amount })}
        />
      ))}
      <p className="field-hint">{t('remote.jobs.budgetHint')}</p>
    </div>
  );
}
