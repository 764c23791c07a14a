import { vendorOf } from '../../../src/application/models/model-sections.ts';
import type { UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ProviderIcon } from '../../kit/provider-icon.tsx';
import { SpentAmounts } from './spent-amounts.tsx';

/** A model that cost next to nothing is still seen to have worked. */
const SMALLEST_SHARE = 2;

export function ModelShares({ models }: { readonly models: UsageSummary['models'] }) {
  const t = useT();
  const catalogue = useStore(state => state.models);
  return (
    <section className="usage-list">
      <h4>{t('usage.byModel')}</h4>
      <ul>
        {models.map(spent => {
          const model = catalogue.find(({ id }) => id === spent.modelId);
          const share = Math.max(SMALLEST_SHARE, Math.round(spent.share * 100));
          return (
            <li key={spent.modelId} className="usage-row">
              {model ? (
                <ProviderIcon vendor={vendorOf(model)} size={16} />
              ) : (
                <Icon name="sparkles" size={16} />
              )}
              <span className="usage-name">{model?.name ?? spent.modelId}</span>
              <span className="usage-share" aria-hidden="true">
                <span style={{ width: `${share}%` }} />
              </span>
              <SpentAmounts {...spent} />
            </li>
          );
        })}
      </ul>
    </section>
  );
}
