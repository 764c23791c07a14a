import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import './icon-label.css';

interface IconLabelProps {
  readonly icon: IconName;
  readonly text: string;
  readonly title?: string;
  readonly className?: string;
  readonly size?: number;
}

/** A word or two that an icon introduces, within a line. */
export function IconLabel({ icon, text, title, className, size = 14 }: IconLabelProps) {
  return (
    <span className={classNames('icon-label', className)} title={title}>
      <Icon name={icon} size={size} />
      {text}
    </span>
  );
}
