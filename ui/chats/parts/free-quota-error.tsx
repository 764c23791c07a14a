/** The end of a turn for which the free quota did not last, and the ways to go on. */
import { useState } from 'react';
import { modelChange } from '../../../src/application/models/reasoning.ts';
import {
  collapseDoubleDots,
  formatPricePerMillion,
  quotaResetDate,
} from '../../../src/application/texts/formats.ts';
import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import { paidCounterpart } from '../../../src/domain/models/model-choice.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import { PartActions, PartCard } from './part-card.tsx';
import './free-quota-error.css';

interface FreeQuotaErrorProps {
  readonly chatId: string;
  /** Of the answer that failed; empty when it names none. */
  readonly modelId: string | null | undefined;
  readonly resetsAt: string | null | undefined;
}

export function FreeQuotaError({ chatId, modelId, resetsAt }: FreeQuotaErrorProps) {
  const t = useT();
  const app = useApp();
  // Whose account pays for another computer's chat is known there.
  const isElsewhere = usePeerChat() !== null;
  const models = useStore(state => state.models);
  const settings = useStore(state => state.chats.find(({ id }) => id === chatId)?.settings);
  // The chat's model changes through this very card.
  const [firstModelId] = useState(settings?.modelId);
  const freeId = modelId || firstModelId;
  const twin = paidCounterpart(
    models,
    models.find(({ id }) => id === freeId),
  );
  const explanation = useExplanation(twin, resetsAt);
  const [chosenId, setChosenId] = useState<string>();
  const { busy, error, run } = useAction({ exclusive: true });
  const isChosen = !busy && twin?.id === chosenId && chosenId === settings?.modelId;

  const switchTo = (paid: RouterModel) => {
    const change = modelChange(paid, settings?.reasoningEffort ?? null);
    return run(
      () => app.chatSettings.updateTaskSettings(change, chatId, { rejectOnError: true }),
      isSwitched => isSwitched && setChosenId(paid.id),
    );
  };

  return (
    <PartCard
      role="alert"
      className="free-quota-error"
      icon="alertCircle"
      heading={t('chat.freeQuota.title')}
    >
      <p>{explanation}</p>
      {error && <p className="free-quota-error-failure">{error}</p>}
      {twin && isChosen && (
        <p className="free-quota-error-done">{t('chat.freeQuota.paidSelected')}</p>
      )}
      {!isElsewhere && (
        <PartActions>
          {twin && !isChosen && (
            <Button variant="primary" busy={busy} onClick={() => switchTo(twin)}>
              {t('chat.freeQuota.switchPaid')}
            </Button>
          )}
          <Button onClick={() => app.patchUi({ composerPopover: 'model' })}>
            {t('chat.freeQuota.pickModel')}
          </Button>
          <Button onClick={() => app.auth.topUp()}>{t('account.topUp')}</Button>
        </PartActions>
      )}
    </PartCard>
  );
}

function useExplanation(twin: RouterModel | null, resetsAt: string | null | undefined): string {
  const t = useT();
  const { language } = t;
  const quotaResetsAt = useStore(state => state.balance?.freeQuota?.resetsAt);
  const date = quotaResetDate(resetsAt || quotaResetsAt || '', language);
  const wayOn = twin
    ? t('chat.freeQuota.twin', {
        model: twin.name,
        input: formatPricePerMillion(twin.pricing.prompt, language),
        output: formatPricePerMillion(twin.pricing.completion, language),
      })
    : t('chat.freeQuota.other');
  return collapseDoubleDots(date ? `${t('chat.freeQuota.renews', { date })} ${wayOn}` : wayOn);
}
