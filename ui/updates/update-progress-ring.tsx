import { classNames } from '../kit/class-names.ts';
import './update-progress-ring.css';

const RADIUS = 8;
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;
/** Of the ring, while nobody can tell how far it is. */
const INDETERMINATE = 25;

interface UpdateProgressRingProps {
  /** 0 to 100; null while nobody can tell. */
  readonly progress: number | null;
  readonly label: string;
}

export function UpdateProgressRing({ progress, label }: UpdateProgressRingProps) {
  const shown = Math.min(Math.max(progress ?? INDETERMINATE, 0), 100);
  return (
    <span
      role="progressbar"
      aria-label={label}
      title={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={progress ?? undefined}
      className={classNames('update-ring', progress === null && 'is-indeterminate')}
    >
      <svg viewBox="0 0 20 20" aria-hidden="true">
        <circle className="update-ring-track" cx="10" cy="10" r={RADIUS} />
        <circle
          className="update-ring-fill"
          cx="10"
          cy="10"
          r={RADIUS}
          strokeDasharray={CIRCUMFERENCE}
          strokeDashoffset={CIRCUMFERENCE * (1 - shown / 100)}
        />
      </svg>
    </span>
  );
}
