import type { ComponentProps } from 'react';
import { classNames } from './class-names.ts';
import { ICON_PATHS, type IconName } from './icon-paths.ts';
import './icon.css';

interface IconProps extends Omit<ComponentProps<'svg'>, 'name'> {
  readonly name: IconName;
  readonly size?: number;
}

/** Decoration unless the caller gives it a name of its own: the text beside it carries the meaning. */
export function Icon({ name, size = 16, className, style, ...rest }: IconProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
      className={classNames('icon', className)}
      style={{ '--icon-size': `${size}px`, ...style }}
      {...rest}
    >
      <path d={ICON_PATHS[name]} />
    </svg>
  );
}

/** A favourite that is on; the outline "star" shows one that is off. */
export function StarIcon({ size = 16 }: { readonly size?: number }) {
  return <Icon name="star" size={size} fill="currentColor" stroke="none" />;
}
