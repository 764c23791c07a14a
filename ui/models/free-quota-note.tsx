/** How much of the free quota is left, in words and as a bar. */
import {
  formatTokenCount,
  formatTokens,
  quotaResetDate,
} from '../../src/application/texts/formats.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { FreeQuota } from '../../src/domain/account/router-records.ts';
import { freeQuotaFraction, freeQuotaLevel } from '../../src/domain/models/model-choice.ts';
import { useT } from '../app/use-t.ts';
import './free-quota-note.css';

export function FreeQuotaNote({ quota }: { readonly quota: FreeQuota }) {
  const t = useT();
  const isOut = freeQuotaLevel(quota) === 'out';
  const date = quotaResetDate(quota.resetsAt, t.language);
  return (
    <div className="free-quota-note" title={freeQuotaHint(t, quota)}>
      <p className="free-quota-note-text">
        {isOut ? <strong>{t('model.freeQuota.out')}</strong> : <TokensLeft quota={quota} />}
        {date && (isOut ? ' · ' : ' ')}
        {date && t(isOut ? 'model.freeQuota.renews' : 'model.freeQuota.until', { date })}
      </p>
      <FreeQuotaMeter quota={quota} />
    </div>
  );
}

function TokensLeft({ quota }: { readonly quota: FreeQuota }) {
  const t = useT();
  const limit = formatTokens(quota.limit, t.language);
  const [before, after] = t('model.freeQuota', { limit }).split('{left}');
  return (
    <>
      {before}
      {after !== undefined && <strong>{formatTokens(quota.remaining, t.language)}</strong>}
      {after}
    </>
  );
}

/** A quota that is used up fills the bar, in the colour of a failure: an empty one is overlooked. */
export function FreeQuotaMeter({ quota }: { readonly quota: FreeQuota }) {
  const t = useT();
  const level = freeQuotaLevel(quota);
  const share = level === 'out' ? 1 : freeQuotaFraction(quota);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a meter element can't show "used up" as a full bar
    <div
      role="meter"
      aria-label={t('model.freeQuota.meter')}
      aria-valuemin={0}
      aria-valuemax={quota.limit}
      aria-valuenow={quota.remaining}
      aria-valuetext={freeQuotaHint(t, quota)}
      className={`free-quota-meter is-${level}`}
    >
      <span style={{ width: `${(share * 100).toFixed(1)}%` }} />
    </div>
  );
}

export function freeQuotaHint(t: Translator, { remaining, limit }: FreeQuota): string {
  return t('model.freeQuota.hint', {
    left: formatTokenCount(remaining, t.language),
    limit: formatTokenCount(limit, t.language),
  });
}
