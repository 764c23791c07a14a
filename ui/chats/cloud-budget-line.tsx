import { formatAmount } from '../../src/application/texts/formats.ts';
import { microsToAmount } from '../../src/domain/account/money.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import './cloud-budget-line.css';

/** What the user lets a chat in the cloud spend; nothing for any other chat. */
export function CloudBudgetLine({ chatId }: { readonly chatId: string }) {
  const t = useT();
  const target = useStore(
    ({ chats }) => chats.find(({ id }) => id === chatId)?.settings.executionTarget,
  );
  if (target?.kind !== 'remote') return null;
  const { cloudBudgetMicros: task, cloudDailyBudgetMicros: day } = target;
  if (task === undefined || day === undefined) return null;
  const amount = (micros: number) => formatAmount(microsToAmount(micros), t.language);
  return (
    <p className="cloud-budget-line">
      {t('remote.cloud.taskBudget')}: {amount(task)} · {t('remote.cloud.dayBudget')}: {amount(day)}
    </p>
  );
}
