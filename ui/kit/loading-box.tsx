import { useDelayedFlag } from './delayed-flag.ts';
import { Spinner } from './spinner.tsx';
import './loading-box.css';

interface LoadingBoxProps {
  readonly className?: string;
  readonly size?: number;
  readonly label?: string | undefined;
}

export function LoadingBox({ className = 'popover-empty', size = 14, label }: LoadingBoxProps) {
  const isSlow = useDelayedFlag(true);
  return <div className={className}>{isSlow && <Spinner size={size} label={label} />}</div>;
}
