import type { ComponentProps } from 'react';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import './icon-button.css';

const ICON_SIZES = { xs: 16, sm: 18, md: 20 } as const;

export type IconButtonSize = keyof typeof ICON_SIZES;

interface IconButtonProps extends ComponentProps<'button'> {
  /** Children, if there are any, are drawn in its place. */
  readonly icon: IconName;
  /** Both the accessible name and the tooltip. */
  readonly label?: string | undefined;
  readonly size?: IconButtonSize;
  /** Given, the button is a toggle. */
  readonly active?: boolean;
}

export function IconButton({
  icon,
  label,
  size = 'md',
  active,
  className,
  type = 'button',
  children,
  ...rest
}: IconButtonProps) {
  return (
    <button
      aria-label={label}
      title={label}
      aria-pressed={active}
      {...rest}
      type={type}
      className={classNames('icon-btn', `icon-btn-${size}`, active && 'is-active', className)}
    >
      {children ?? <Icon name={icon} size={ICON_SIZES[size]} />}
    </button>
  );
}
