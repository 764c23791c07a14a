/** What the pictures of the introduction are put together from. Nothing in them can be used. */
import type { ReactNode } from 'react';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import './art.css';

interface ArtCardProps {
  readonly className?: string;
  readonly children: ReactNode;
}

export function ArtCard({ className, children }: ArtCardProps) {
  return <div className={classNames('art-card', className)}>{children}</div>;
}

interface ArtFileCardProps {
  readonly icon: IconName;
  readonly tone: 'ok' | 'warn';
  readonly name: string;
  readonly meta: string;
}

export function ArtFileCard({ icon, tone, name, meta }: ArtFileCardProps) {
  const t = useT();
  return (
    <ArtCard className="art-row">
      <span className={`art-mark is-${tone}`}>
        <Icon name={icon} size={18} />
      </span>
      <ArtLines title={name} text={meta} />
      <ArtButton>{t('onboarding.art.open')}</ArtButton>
    </ArtCard>
  );
}

interface ArtLinesProps {
  readonly title: ReactNode;
  readonly text?: ReactNode;
}

/** A name, and what there is to say of it. */
export function ArtLines({ title, text }: ArtLinesProps) {
  return (
    <span className="art-lines">
      <b>{title}</b>
      {text && <small>{text}</small>}
    </span>
  );
}

interface ArtButtonProps {
  readonly primary?: boolean;
  readonly children: ReactNode;
}

export function ArtButton({ primary = false, children }: ArtButtonProps) {
  return <span className={classNames('art-button', primary && 'is-primary')}>{children}</span>;
}

interface ArtChipProps {
  readonly icon: IconName;
  readonly children?: ReactNode;
}

export function ArtChip({ icon, children }: ArtChipProps) {
  return (
    <span className="art-chip">
      <Icon name={icon} size={14} />
      {children}
    </span>
  );
}
