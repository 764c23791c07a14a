import { vendorOf } from '../../../src/application/models/model-sections.ts';
import { formatAmount, formatPricePerMillion } from '../../../src/application/texts/formats.ts';
import { perMillionTokens } from '../../../src/domain/account/money.ts';
import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import {
  isFreeModel,
  modelUsableByAgent,
  paidTwinOf,
} from '../../../src/domain/models/model-choice.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { ProviderIcon } from '../../kit/provider-icon.tsx';
import { Badge, StatusIcon } from '../../kit/status-marks.tsx';

interface ModelRowsProps {
  readonly models: readonly RouterModel[];
  /** Where the paid copies of free models are found. */
  readonly catalog?: readonly RouterModel[];
  /** The free tokens are used up. */
  readonly spent?: boolean;
}

export function ModelRows({ models, catalog = models, spent = false }: ModelRowsProps) {
  return (
    <ul className="models-rows">
      {models.map(model => (
        <ModelRow
          key={model.id}
          model={model}
          twin={paidTwinOf(catalog, model)}
          faded={!modelUsableByAgent(model) || (spent && isFreeModel(model))}
        />
      ))}
    </ul>
  );
}

interface ModelRowProps {
  readonly model: RouterModel;
  readonly twin: RouterModel | null;
  readonly faded: boolean;
}

function ModelRow({ model, twin, faded }: ModelRowProps) {
  const t = useT();
  const { settings } = useApp();
  const isFavourite = useStore(state => state.settings.favouriteModels.includes(model.id));
  return (
    <li className={classNames('models-row', faded && 'is-faded')}>
      <ProviderIcon vendor={vendorOf(model)} size={18} />
      <span className="models-row-name">
        {model.name}
        {model.default && (
          <span title={t('model.routerDefaultHint')}>
            <Badge>{t('model.routerDefault')}</Badge>
          </span>
        )}
        {!model.tools && (
          <StatusIcon icon="alertTriangle" tone="warn" size={14} label={t('model.needsTools')} />
        )}
        {!model.available && (
          <StatusIcon icon="circleX" tone="err" size={14} label={t('model.unavailable')} />
        )}
      </span>
      <span className="models-row-price">
        {twin && <span>{t('model.twin', { price: pricesOf(twin, t.language) })}</span>}
        {isFreeModel(model) ? (
          <Badge tone="ok">{t('model.free')}</Badge>
        ) : (
          t('settings.models.pricePerMillion', {
            prompt: formatPricePerMillion(model.pricing.prompt, t.language),
            completion: formatPricePerMillion(model.pricing.completion, t.language),
          })
        )}
      </span>
      <IconButton
        icon="star"
        size="xs"
        label={t(isFavourite ? 'model.unfavourite' : 'model.favourite')}
        aria-pressed={isFavourite}
        onClick={() => settings.toggleFavourite(model.id)}
      />
    </li>
  );
}

function pricesOf({ pricing }: RouterModel, language: 'ru' | 'en'): string {
  const prompt = formatAmount(perMillionTokens(pricing.prompt), language);
  return `${prompt} / ${formatPricePerMillion(pricing.completion, language)}`;
}
