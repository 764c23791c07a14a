/** Pieces of the question that some actions ask first. */
import type { ReactNode } from 'react';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import './bulk-confirmation.css';

const NAMES_MAX = 5;

export function BulkNames({ names }: { readonly names: readonly string[] }) {
  const t = useT();
  const rest = names.length - NAMES_MAX;
  return (
    <ul className="bulk-names">
      {names.slice(0, NAMES_MAX).map((name, index) => (
        <li key={index}>{name}</li>
      ))}
      {rest > 0 && <li className="is-more">{t('bulk.andMore', { count: rest })}</li>}
    </ul>
  );
}

interface BulkWarningProps {
  readonly tone?: 'warn' | 'error' | 'info';
  readonly children: ReactNode;
}

export function BulkWarning({ tone = 'warn', children }: BulkWarningProps) {
  return (
    <p className={`bulk-warning is-${tone}`}>
      <Icon name="alertTriangle" size={14} />
      <span>{children}</span>
    </p>
  );
}
