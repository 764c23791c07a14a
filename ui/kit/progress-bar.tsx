import { classNames } from './class-names.ts';
import './progress-bar.css';

interface ProgressBarProps {
  /** 0 to 100; null while nobody can tell. */
  readonly value: number | null;
  readonly label: string;
}

export function ProgressBar({ value, label }: ProgressBarProps) {
  const share = value === null ? undefined : `${Math.min(Math.max(value, 0), 100)}%`;
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value ?? undefined}
      className={classNames('progress', value === null && 'is-indeterminate')}
    >
      <span className="progress-fill" style={{ width: share }} />
    </div>
  );
}
