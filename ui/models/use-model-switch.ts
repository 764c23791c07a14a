/** The way out that the composer offers when money or quota stop a task: another model. */
import { useState } from 'react';
import { modelChange } from '../../src/application/models/reasoning.ts';
import type { SendState } from '../../src/application/tasks/send-state.ts';
import type { RouterModel } from '../../src/domain/account/router-records.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import type { FreeQuotaBannerProps, ModelOffer } from './free-quota-banner.tsx';

interface SwitchRecord {
  /** Null for the draft. */
  readonly chatId: string | null;
  readonly modelId: string;
  readonly offer: ModelOffer;
}

/**
 * A chat shows its new model before the main process has taken it. Until then the offer stays as it
 * was accepted, and nothing may be sent: it would go to the old model.
 */
export function useModelSwitch(
  chatId: string | null,
  settings: TaskSettings,
  { blocked, twin, freeAlternative }: SendState,
): { readonly banner: FreeQuotaBannerProps | null; readonly switching: boolean } {
  const app = useApp();
  const { busy, error, run } = useAction({ exclusive: true });
  const [record, setRecord] = useState<SwitchRecord | null>(null);
  const own = record?.chatId === chatId ? record : null;
  const switching = own !== null && (busy || (error !== null && own.modelId === settings.modelId));
  const isOffered = blocked?.code === 'freeQuota' || blocked?.code === 'zeroBalanceFree';
  const live = isOffered ? { blocked, twin, freeAlternative } : null;
  const offer = switching ? own.offer : live;
  if (!offer) {
    // The user has found another way: the failure is over, also if they pick that model later.
    if (own) setRecord(null);
    return { banner: null, switching };
  }

  const switchModel = (model: RouterModel) => {
    if (busy) return;
    const change = modelChange(model, settings.reasoningEffort);
    setRecord({ chatId, modelId: model.id, offer });
    void run(
      () => app.chatSettings.updateTaskSettings(change, chatId, { rejectOnError: true }),
      () => setRecord(null),
    );
  };
  const chooseModel = () => app.patchUi({ composerPopover: 'model' });
  return {
    banner: { ...offer, switchModel, chooseModel, busy: busy && switching, error: own && error },
    switching,
  };
}
