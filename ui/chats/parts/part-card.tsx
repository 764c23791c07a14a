import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import './part-card.css';

interface PartCardProps extends ComponentProps<'section'> {
  readonly as?: 'section' | 'figure';
  readonly icon: IconName;
  readonly heading: ReactNode;
  /** At the far end of the heading. */
  readonly note?: string;
}

/** The frame that the agent's plans, widgets and proposals share. */
export function PartCard({
  as: Frame = 'section',
  icon,
  heading,
  note,
  className,
  children,
  ...rest
}: PartCardProps) {
  return (
    <Frame {...rest} className={classNames('part-card', className)}>
      <div className="part-card-head">
        <Icon name={icon} className="part-card-icon" />
        <span className="part-card-heading">{heading}</span>
        {note && <span className="part-card-note">{note}</span>}
      </div>
      {children}
    </Frame>
  );
}

export function PartActions({ children }: { readonly children: ReactNode }) {
  return <div className="part-card-actions">{children}</div>;
}
