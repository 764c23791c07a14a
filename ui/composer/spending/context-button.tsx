import { contextMeter } from '../../../src/application/composer/chat-spending.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import type { ChipBinding } from '../use-popover-anchors.ts';
import './context-button.css';

const RADIUS = 6.5;
const LENGTH = 2 * Math.PI * RADIUS;

interface ContextButtonProps {
  readonly binding: ChipBinding;
  readonly used: number | null;
  readonly limit: number | undefined;
}

/** A ring that fills as the conversation fills the model's memory. */
export function ContextButton({ binding, used, limit }: ContextButtonProps) {
  const t = useT();
  const { share, nearlyFull, label } = contextMeter(used, limit, t);
  return (
    <button
      {...binding}
      type="button"
      className={classNames('icon-btn icon-btn-sm context-button', nearlyFull && 'is-warning')}
      aria-label={label}
      title={label}
    >
      <svg
        width={18}
        height={18}
        viewBox="0 0 18 18"
        fill="none"
        strokeWidth={2}
        aria-hidden="true"
      >
        <circle cx={9} cy={9} r={RADIUS} className="context-button-groove" />
        {share !== null && (
          <circle
            cx={9}
            cy={9}
            r={RADIUS}
            className="context-button-fill"
            strokeDasharray={`${share * LENGTH} ${LENGTH}`}
            transform="rotate(-90 9 9)"
          />
        )}
      </svg>
    </button>
  );
}
