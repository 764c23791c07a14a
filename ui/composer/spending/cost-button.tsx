/** What the chat has cost, or how many free tokens are left; both open the details. */
import { costLabel } from '../../../src/application/composer/chat-spending.ts';
import {
  formatTokenCount,
  formatTokens,
  quotaResetDate,
} from '../../../src/application/texts/formats.ts';
import type { FreeQuota } from '../../../src/domain/account/router-records.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { Chip } from '../../kit/chip.tsx';
import type { ChipBinding } from '../use-popover-anchors.ts';
import './cost-button.css';

interface CostButtonProps {
  readonly binding: ChipBinding;
  readonly chat: ChatRecord | null;
  /** The balance is low. */
  readonly warning: boolean;
}

export function CostButton({ binding, chat, warning }: CostButtonProps) {
  const t = useT();
  const { value, label } = costLabel(chat ?? {}, t);
  return (
    <Chip
      {...binding}
      className="cost-button"
      caret={false}
      tone={warning ? 'warn' : 'neutral'}
      aria-label={label}
      title={label}
    >
      {value}
    </Chip>
  );
}

interface FreeTokensButtonProps {
  readonly binding: ChipBinding;
  readonly quota: FreeQuota;
}

export function FreeTokensButton({ binding, quota }: FreeTokensButtonProps) {
  const t = useT();
  const left = formatTokens(quota.remaining, t.language);
  const exact = formatTokenCount(quota.remaining, t.language);
  const date = quotaResetDate(quota.resetsAt, t.language);
  return (
    <Chip
      {...binding}
      className="cost-button"
      caret={false}
      tone={quota.remaining > 0 ? 'ok' : 'neutral'}
      aria-label={t('composer.freeLeft', { left })}
      title={
        date
          ? t('composer.freeLeft.title', { date, exact })
          : t('composer.freeLeft.titleNoDate', { exact })
      }
    >
      {left}
    </Chip>
  );
}
