import { formatTokens, quotaResetDate } from '../../../src/application/texts/formats.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { FreeQuota } from '../../../src/domain/account/router-records.ts';
import { freeQuotaLevel } from '../../../src/domain/models/model-choice.ts';
import { useT } from '../../app/use-t.ts';
import { FreeQuotaMeter, freeQuotaHint } from '../../models/free-quota-note.tsx';

/** What is left of the tokens that all free models share. */
export function FreeQuotaCard({ quota }: { readonly quota: FreeQuota }) {
  const t = useT();
  return (
    <div className="models-quota" title={freeQuotaHint(t, quota)}>
      <span>{quotaText(t, quota)}</span>
      <FreeQuotaMeter quota={quota} />
    </div>
  );
}

function quotaText(t: Translator, quota: FreeQuota): string {
  const date = quotaResetDate(quota.resetsAt, t.language);
  if (freeQuotaLevel(quota) === 'out') {
    return date ? t('settings.models.freeQuotaOut', { date }) : t('model.freeQuota.out');
  }
  const left = formatTokens(quota.remaining, t.language);
  const limit = formatTokens(quota.limit, t.language);
  return date
    ? t('settings.models.freeQuota', { left, limit, date })
    : t('settings.models.freeQuotaNoDate', { left, limit });
}
