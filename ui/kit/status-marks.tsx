/** Small marks that say how something stands: a labelled one, an icon alone, a dot beside a text. */
import type { ReactNode } from 'react';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import { Spinner } from './spinner.tsx';
import './status-marks.css';

interface BadgeProps {
  readonly tone?: Tone;
  readonly icon?: IconName | undefined;
  readonly children?: ReactNode;
  readonly className?: string | undefined;
}

/** A tone names a role, not a colour. */
export type Tone = 'neutral' | 'info' | 'accent' | 'ok' | 'warn' | 'err';

export function Badge({ tone = 'neutral', icon, children, className }: BadgeProps) {
  return (
    <span className={classNames('badge', `badge-${tone}`, icon && 'has-icon', className)}>
      {icon && <Icon name={icon} size={12} />}
      {children}
    </span>
  );
}

interface StatusIconProps {
  /** A spinner is no live region here, which one with a name would be: a list may have many. */
  readonly icon: IconName | 'spinner';
  readonly tone: Tone;
  readonly label: string;
  readonly size?: number;
  readonly className?: string | undefined;
}

export function StatusIcon({ icon, tone, label, size = 16, className }: StatusIconProps) {
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={classNames('status-icon', `is-${tone}`, className)}
    >
      {icon === 'spinner' ? <Spinner size={size} /> : <Icon name={icon} size={size} />}
    </span>
  );
}

interface DotProps {
  readonly tone: Tone;
  readonly className?: string | undefined;
  readonly pulse?: boolean;
}

export function Dot({ tone, className, pulse = false }: DotProps) {
  return (
    <span
      aria-hidden="true"
      className={classNames('dot', `dot-${tone}`, pulse && 'dot-pulse', className)}
    />
  );
}
