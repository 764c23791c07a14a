import type { ReactNode } from 'react';
import {
  formatRoubles,
  formatTokenCount,
  formatTokens,
  quotaResetDate,
} from '../../../src/application/texts/formats.ts';
import { balanceWarning } from '../../../src/domain/account/money.ts';
import type { FreeQuota } from '../../../src/domain/account/router-records.ts';
import { hasFreeQuota } from '../../../src/domain/models/model-choice.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { FreeQuotaMeter } from '../../models/free-quota-note.tsx';
import './funds.css';

/** The money of the account, and what is left of the free tokens. */
export function Funds() {
  const t = useT();
  const balance = useStore(state => state.balance);
  const isOffline = useStore(state => state.router.kind === 'offline');
  if (!balance) {
    return (
      <p className="funds-missing" aria-live="polite">
        {isOffline ? (
          <>
            <Dot tone="err" /> {t('account.unknown')}
          </>
        ) : (
          <Spinner label={t('account.loading')} />
        )}
      </p>
    );
  }
  const money = (amount: number) => formatRoubles(amount, t.language);
  const warning = balanceWarning(balance);
  return (
    <dl className="funds" aria-live="polite">
      <Figure
        target="account-available"
        label={t('account.available')}
        className={classNames('is-main', warning && `is-${warning}`)}
      >
        {money(balance.available)}
      </Figure>
      <Figure target="account-balance" label={t('account.balance')}>
        {money(balance.balance)}
      </Figure>
      <Figure target="account-held" label={t('account.held')} hint={t('account.heldHint')}>
        {money(balance.held)}
      </Figure>
      {balance.freeQuota && hasFreeQuota(balance.freeQuota) && (
        <FreeTokens quota={balance.freeQuota} />
      )}
    </dl>
  );
}

function FreeTokens({ quota }: { readonly quota: FreeQuota }) {
  const t = useT();
  const date = quotaResetDate(quota.resetsAt, t.language);
  const value = (format: typeof formatTokens) =>
    t('account.freeTokensValue', {
      left: format(quota.remaining, t.language),
      limit: format(quota.limit, t.language),
    });
  return (
    <Figure
      target="account-free-tokens"
      label={t('account.freeTokens')}
      hint={`${t('account.freeTokensHint')} ${value(formatTokenCount)}`}
      className={quota.remaining > 0 ? undefined : 'is-negative'}
    >
      {value(formatTokens)}
      <FreeQuotaMeter quota={quota} />
      {date && <span className="setting-hint">{t('account.freeTokensReset', { date })}</span>}
    </Figure>
  );
}

interface FigureProps {
  readonly label: string;
  /** Where the search of the settings leads. */
  readonly target: string;
  readonly hint?: string;
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

function Figure({ label, target, hint, className, children }: FigureProps) {
  return (
    <div className={classNames('funds-figure', className)} title={hint}>
      <dt data-settings-search-target={target}>
        {label} {hint && <Icon name="info" size={14} />}
      </dt>
      <dd>{children}</dd>
    </div>
  );
}
