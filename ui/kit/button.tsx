import type { ComponentProps } from 'react';
import { isShown } from './children.ts';
import { classNames } from './class-names.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import { Spinner } from './spinner.tsx';
import './button.css';

const ICON_SIZES = { sm: 14, md: 16, lg: 18 } as const;

interface ButtonProps extends ComponentProps<'button'> {
  readonly variant?: 'default' | 'primary' | 'ghost' | 'danger' | 'text';
  readonly size?: keyof typeof ICON_SIZES;
  readonly icon?: IconName | undefined;
  readonly iconRight?: IconName | undefined;
  readonly wide?: boolean;
  /** What was asked for is under way: the button stays as it is, and can't be pressed again. */
  readonly busy?: boolean;
}

export function Button({
  variant = 'default',
  size = 'md',
  icon,
  iconRight,
  wide = false,
  busy = false,
  className,
  children,
  type = 'button',
  disabled = false,
  ...rest
}: ButtonProps) {
  const iconSize = ICON_SIZES[size];
  return (
    <button
      {...rest}
      type={type}
      className={classNames(
        'btn',
        `btn-${variant}`,
        `btn-${size}`,
        wide && 'btn-wide',
        busy && 'btn-busy',
        className,
      )}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      {busy ? <Spinner size={iconSize} /> : icon && <Icon name={icon} size={iconSize} />}
      {isShown(children) && <span className="btn-label">{children}</span>}
      {iconRight && <Icon name={iconRight} size={iconSize} />}
    </button>
  );
}
