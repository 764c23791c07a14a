/** Forks and duplicates chats. In the managed cloud the user first agrees to what that costs. */
import { useEffect, useState } from 'react';
import {
  type CloudAction,
  isExpired,
  type PendingCloudAction,
} from '../../src/application/servers/cloud-action-quotes.ts';
import { formatAmount } from '../../src/application/texts/formats.ts';
import { microsToAmount } from '../../src/domain/account/money.ts';
import type { CloudQuote } from '../../src/domain/servers/cloud-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { CloudBudgetLine } from './cloud-budget-line.tsx';

/** The host places `element` once, wherever it likes. */
export function useCloudQuoteDialog() {
  const { cloudActions, toasts } = useApp();
  const [pending, setPending] = useState<PendingCloudAction | null>(null);
  // A double click makes one copy.
  const action = useAction({ exclusive: true, onError: text => toasts.toast(text, 'error') });
  return {
    async run(chatId: string, kind: CloudAction['action'], messageId?: string): Promise<void> {
      await action.run(() => cloudActions.prepare(chatId, kind, messageId), setPending);
    },
    element: pending && (
      <CloudQuoteDialog pending={pending} onRenew={setPending} onClose={() => setPending(null)} />
    ),
  };
}

interface CloudQuoteDialogProps {
  readonly pending: PendingCloudAction;
  readonly onRenew: (renewed: PendingCloudAction) => void;
  readonly onClose: () => void;
}

function CloudQuoteDialog({ pending, onRenew, onClose }: CloudQuoteDialogProps) {
  const t = useT();
  const { cloudActions, toasts } = useApp();
  const { busy, run } = useAction({
    exclusive: true,
    onError: text => toasts.toast(text, 'error'),
  });
  const { chatId, action, quote } = pending;
  const expired = useExpiry(quote);
  const cancel = () => {
    if (!busy) onClose();
  };
  const goOn = () => {
    // The window may have slept through the moment at which it should have told.
    if (isExpired(quote)) return run(() => cloudActions.renew(pending), onRenew);
    return run(
      () => cloudActions.confirm(pending),
      isMade => isMade && onClose(),
    );
  };
  return (
    <Dialog
      open
      size="sm"
      title={t(action === 'fork' ? 'chats.fork' : 'common.duplicate')}
      onClose={cancel}
      footer={
        <>
          <Button variant="ghost" disabled={busy} onClick={cancel}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" busy={busy} onClick={() => void goOn()}>
            {t(expired ? 'remote.cloud.refreshEstimate' : 'remote.cloud.confirmAction')}
          </Button>
        </>
      }
    >
      {expired ? (
        <Callout tone="warn">{t('remote.cloud.quoteExpired')}</Callout>
      ) : (
        <QuoteSummary quote={quote} />
      )}
      <CloudBudgetLine chatId={chatId} />
    </Dialog>
  );
}

function QuoteSummary({ quote }: { readonly quote: CloudQuote }) {
  const t = useT();
  const amount = (micros: number) => formatAmount(microsToAmount(micros), t.language);
  return (
    <Callout>
      {t('remote.cloud.quoteSummary', {
        compute: amount(quote.computeMicros),
        storage: amount(quote.storageMicros),
        total: amount(quote.totalMicros),
      })}
    </Callout>
  );
}

/** Turns true at the moment at which the price holds no more. */
function useExpiry(quote: CloudQuote): boolean {
  const [expired, setExpired] = useState<CloudQuote | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setExpired(quote), quote.expiresAt - Date.now());
    return () => clearTimeout(timer);
  }, [quote]);
  return expired === quote || isExpired(quote);
}
