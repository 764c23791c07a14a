import { useDelayedFlag } from '../kit/loading-box.tsx';
import { RetryCallout } from './retry-callout.tsx';
import './load-status.css';

interface LoadStatusProps {
  readonly loading: boolean;
  readonly label: string;
  readonly error: string | null | undefined;
  readonly retry: () => void;
}

/** Tells of a load that is slow or has failed; a quick one passes unseen. */
export function LoadStatus({ loading, label, error, retry }: LoadStatusProps) {
  const isSlow = useDelayedFlag(loading && !error);
  if (error) return <RetryCallout retry={retry}>{error}</RetryCallout>;
  if (!isSlow) return null;
  return (
    <p className="load-status" role="status">
      {label}
    </p>
  );
}
