/** One model to choose, with its price or what keeps it from being chosen, and its star. */
import { useState } from 'react';
import { modelRowTexts, vendorOf } from '../../src/application/models/model-sections.ts';
import { formatAmount, formatPricePerMillion } from '../../src/application/texts/formats.ts';
import { vendorName } from '../../src/application/texts/names.ts';
import { perMillionTokens } from '../../src/domain/account/money.ts';
import type { FreeQuota, RouterModel } from '../../src/domain/account/router-records.ts';
import { isFreeModel, shortModelName } from '../../src/domain/models/model-choice.ts';
import { routerModelId } from '../../src/domain/tasks/task-defaults.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { ProviderIcon } from '../kit/provider-icon.tsx';
import { Badge, StatusIcon } from '../kit/status-marks.tsx';
import './model-row.css';

interface ModelRowProps {
  readonly model: RouterModel;
  readonly chosen: boolean;
  readonly quota: FreeQuota | null;
  /** The head of its group names the vendor already. */
  readonly grouped: boolean;
  readonly onChoose: (model: RouterModel) => void;
}

export function ModelRow({ model, chosen, quota, grouped, onChoose }: ModelRowProps) {
  const t = useT();
  const app = useApp();
  // The same model on a server and on this computer is one favourite.
  const favouriteId = routerModelId(model.id);
  const isFavourite = useStore(state => state.settings.favouriteModels.includes(favouriteId));
  const [focused, setFocused] = useState(false);
  const { problem, tooltip, label } = modelRowTexts(model, quota, t);
  const vendor = vendorOf(model);
  // The arrows lead through hundreds of rows; Tab only stops at the row that the user is at.
  const tabIndex = chosen || focused ? 0 : -1;
  return (
    <div
      role="none"
      className={classNames('model-row', grouped && 'is-grouped', isFavourite && 'is-favourite')}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      <button
        type="button"
        role="option"
        aria-selected={chosen}
        aria-disabled={problem !== null}
        aria-label={label}
        title={tooltip}
        tabIndex={tabIndex}
        className="task-popover-row"
        onClick={() => problem === null && onChoose(model)}
      >
        {!grouped && <ProviderIcon vendor={vendor} size={16} />}
        <span className="model-row-title">
          <span className="model-row-name">{shortModelName(model.name)}</span>
          {model.default && <Badge>{t('model.routerDefault')}</Badge>}
        </span>
        <span className="model-row-notes">{!grouped && <span>{vendorName(t, vendor)}</span>}</span>
        <ModelDefect model={model} />
        <ModelPrice model={model} />
      </button>
      <IconButton
        icon="star"
        size="xs"
        label={t(isFavourite ? 'model.unfavourite' : 'model.favourite')}
        aria-pressed={isFavourite}
        tabIndex={tabIndex}
        onClick={() => app.settings.toggleFavourite(favouriteId)}
      />
    </div>
  );
}

function ModelDefect({ model }: { readonly model: RouterModel }) {
  const t = useT();
  if (!model.available) {
    return <StatusIcon icon="circleX" tone="err" size={14} label={t('model.unavailable')} />;
  }
  if (model.tools) return null;
  return <StatusIcon icon="alertTriangle" tone="warn" size={14} label={t('model.needsTools')} />;
}

function ModelPrice({ model }: { readonly model: RouterModel }) {
  const t = useT();
  if (isFreeModel(model)) return <Badge tone="ok">{t('model.free')}</Badge>;
  const { prompt, completion } = model.pricing;
  return (
    <span className="model-row-price">
      {formatAmount(perMillionTokens(prompt), t.language)} /{' '}
      {formatPricePerMillion(completion, t.language)}
    </span>
  );
}
