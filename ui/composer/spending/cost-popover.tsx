/** What a chat has cost, and for how much more the account is good. */
import { chatTokenTotals, costLabel } from '../../../src/application/composer/chat-spending.ts';
import { compactCount, formatRoubles } from '../../../src/application/texts/formats.ts';
import { BALANCE_RESERVE, balanceWarning } from '../../../src/domain/account/money.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useChatMessages } from '../../chats/use-chat-messages.ts';
import { Callout } from '../../kit/callout.tsx';
import { type SettingPopoverProps, TaskPopover } from '../../tasks/task-popover.tsx';
import { SpendingFacts } from './spending-facts.tsx';

interface CostPopoverProps extends Omit<SettingPopoverProps, 'settings'> {
  readonly chat: ChatRecord | null;
}

export function CostPopover({ chat, ...popover }: CostPopoverProps) {
  const t = useT();
  return (
    <TaskPopover {...popover} label={t('cost.title')} align="end" titled>
      <Spending chat={chat} />
    </TaskPopover>
  );
}

/** Drawn only while the popover is open: it follows every word of an answer. */
function Spending({ chat }: Pick<CostPopoverProps, 'chat'>) {
  const t = useT();
  const balance = useStore(state => state.balance);
  const { messages = [] } = useChatMessages(chat?.id ?? null);
  const tokens = chat?.tokens ?? chatTokenTotals(messages);
  const isLow = balance !== null && balanceWarning(balance) !== null;
  const available = balance ? formatRoubles(balance.available, t.language) : '—';
  return (
    <>
      <SpendingFacts
        facts={[
          { name: t('cost.current'), value: costLabel(chat ?? {}, t).value },
          { name: t('cost.available'), value: available, warning: isLow },
          { name: t('cost.reserve'), value: formatRoubles(BALANCE_RESERVE, t.language) },
        ]}
      />
      {isLow && <Callout tone="warn">{t('cost.warning')}</Callout>}
      <div className="task-popover-section">
        <SpendingFacts
          facts={[
            { name: t('cost.tokensIn'), value: compactCount(tokens.input, t.language) },
            { name: t('cost.tokensOut'), value: compactCount(tokens.output, t.language) },
          ]}
        />
      </div>
    </>
  );
}
