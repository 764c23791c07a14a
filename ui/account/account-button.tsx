/** The avatar, the name and the money that is left. */
import type { Ref } from 'react';
import { formatRoubles } from '../../src/application/texts/formats.ts';
import { initialsOf } from '../../src/application/texts/names.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { balanceWarning } from '../../src/domain/account/money.ts';
import type { RouterCredits } from '../../src/domain/account/router-records.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { FadeText } from '../kit/fade-text.tsx';
import { Icon } from '../kit/icon.tsx';
import { Skeleton } from '../kit/skeleton.tsx';
import { Dot } from '../kit/status-marks.tsx';
import './account-button.css';

interface AccountButtonProps {
  readonly ref: Ref<HTMLButtonElement>;
  readonly compact: boolean;
  readonly open: boolean;
  readonly onClick: () => void;
}

export function AccountButton({ ref, compact, open, onClick }: AccountButtonProps) {
  const t = useT();
  const user = useStore(({ auth }) => (auth.kind === 'signed-in' ? auth.user : null));
  const balance = useStore(state => (state.auth.kind === 'signed-in' ? state.balance : null));
  const name = user?.name ?? '';
  const facts = [name, balance && formatRoubles(balance.available, t.language)].filter(Boolean);
  const label = [t('account.menu'), facts.join(' ')].filter(Boolean).join(': ');
  return (
    <button
      ref={ref}
      type="button"
      className={classNames('account-button', compact && 'is-compact')}
      title={compact ? label : undefined}
      aria-label={label}
      aria-description={balance ? balanceDetails(t, balance) : undefined}
      aria-haspopup="menu"
      aria-expanded={open}
      onClick={onClick}
    >
      <span className="account-avatar" data-initials={initialsOf(name)}>
        {!initialsOf(name) && <Icon name="user" size={14} />}
      </span>
      {!compact && (
        <>
          <FadeText text={name}>{name}</FadeText> {user && <Balance balance={balance} />}
          <Icon name="dotsVertical" />
        </>
      )}
    </button>
  );
}

function Balance({ balance }: { readonly balance: RouterCredits | null }) {
  const t = useT();
  const isOffline = useStore(state => state.router.kind === 'offline');
  if (balance) {
    const warning = balanceWarning(balance);
    return (
      <span
        className={classNames('account-balance', warning && `is-${warning}`)}
        title={balanceDetails(t, balance)}
        aria-live="polite"
      >
        {formatRoubles(balance.available, t.language)}
      </span>
    );
  }
  const label = t(isOffline ? 'account.unknown' : 'account.loading');
  return (
    <span className="account-balance" role="img" aria-label={label} title={label}>
      {isOffline ? (
        <>
          <Dot tone="err" /> —
        </>
      ) : (
        <Skeleton width={56} />
      )}
    </span>
  );
}

function balanceDetails(t: Translator, balance: RouterCredits): string {
  return (['available', 'balance', 'held'] as const)
    .map(part => `${t(`account.${part}`)} ${formatRoubles(balance[part], t.language)}`)
    .join(' · ');
}
