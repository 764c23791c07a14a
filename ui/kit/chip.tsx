import type { ComponentProps } from 'react';
import { isShown } from './children.ts';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import type { Tone } from './status-marks.tsx';
import './chip.css';

interface ChipProps extends ComponentProps<'button'> {
  readonly icon?: IconName | undefined;
  readonly tone?: Tone;
  readonly on?: boolean;
  readonly caret?: boolean;
}

/** One setting of a task: shows its value, and opens where it is chosen. */
export function Chip({
  icon,
  tone = 'neutral',
  on = false,
  caret = true,
  className,
  children,
  type = 'button',
  ...rest
}: ChipProps) {
  return (
    <button
      {...rest}
      type={type}
      className={classNames('chip', `chip-${tone}`, on && 'is-on', className)}
    >
      {icon && <Icon name={icon} />}
      {isShown(children) && <span className="chip-label">{children}</span>}
      {caret && <Icon name="chevronDown" size={14} className="chip-caret" />}
    </button>
  );
}
