import type { ReactNode } from 'react';
import { Button } from './button.tsx';
import { classNames } from './class-names.ts';
import type { IconName } from './icon-paths.ts';
import { ProgressBar } from './progress-bar.tsx';
import { Dot } from './status-marks.tsx';
import './download-status.css';

interface DownloadStatusProps {
  readonly label: string;
  readonly detail?: ReactNode;
  readonly progress?: number | null;
  readonly failed?: boolean;
  readonly message?: ReactNode;
  readonly action?: {
    readonly label: string;
    readonly icon: IconName;
    readonly onClick: () => void;
  };
  readonly className?: string | undefined;
}

export function DownloadStatus({
  label,
  detail,
  progress = null,
  failed = false,
  message,
  action,
  className,
}: DownloadStatusProps) {
  return (
    <div
      role="status"
      aria-live="polite"
      className={classNames('download-status', failed && 'is-failed', className)}
    >
      <div className="download-status-line">
        <Dot tone={failed ? 'err' : 'info'} pulse={!failed} />
        <span className="download-status-label">{label}</span>
        {detail && <span className="download-status-detail">{detail}</span>}
        {action && (
          <Button
            size="sm"
            icon={action.icon}
            className="download-status-action"
            onClick={action.onClick}
          >
            {action.label}
          </Button>
        )}
      </div>
      {failed ? (
        message && <p className="download-status-message">{message}</p>
      ) : (
        <ProgressBar value={progress} label={label} />
      )}
    </div>
  );
}
