/** Which model new tasks begin with, and all that the router offers. */
import { useMemo } from 'react';
import { vendorOf } from '../../../src/application/models/model-sections.ts';
import { vendorName } from '../../../src/application/texts/names.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import {
  isFreeModel,
  modelUsableByAgent,
  usableModelById,
  usableRouterDefault,
} from '../../../src/domain/models/model-choice.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Select } from '../../kit/select.tsx';
import { SettingRow } from '../parts/setting-row.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { ModelSearchList } from './model-search-list.tsx';
import './models-section.css';

const ROUTER_DEFAULT = '';

export function ModelsSection() {
  const t = useT();
  const models = useStore(state => state.models);
  return (
    <>
      <DefaultModelRow models={models} />
      <SettingsGroup
        title={t('settings.models.favourites')}
        hint={t('settings.models.favouritesHint')}
        className="models-catalogue"
      >
        <ModelSearchList models={models} />
      </SettingsGroup>
    </>
  );
}

function DefaultModelRow({ models }: { readonly models: readonly RouterModel[] }) {
  const t = useT();
  const { taskSetup } = useApp();
  const stored = useStore(state => state.settings.defaultTask.modelId);
  const quota = useStore(state => state.balance?.freeQuota ?? null);
  const options = useMemo(() => {
    const routerDefault = usableRouterDefault(models, quota);
    return [
      { value: ROUTER_DEFAULT, label: routerDefault ? routerDefaultText(t, routerDefault) : '—' },
      ...models
        .filter(modelUsableByAgent)
        .map(model => ({ value: model.id, label: modelText(t, model) })),
    ];
  }, [models, quota, t]);
  const label = t('settings.models.default');
  return (
    <SettingRow label={label} hint={t('settings.models.defaultHint')}>
      <Select
        label={label}
        options={options}
        className="models-default"
        // A model that can't be used for now is kept: it may come back.
        value={usableModelById(models, stored)?.id ?? ROUTER_DEFAULT}
        onChange={modelId => taskSetup.setDefaultModel(modelId)}
      />
    </SettingRow>
  );
}

function routerDefaultText(t: Translator, model: RouterModel): string {
  const text = t('settings.models.routerDefault', { name: model.name });
  return isFreeModel(model) ? `${text} · ${t('model.free')}` : text;
}

function modelText(t: Translator, model: RouterModel): string {
  const detail = isFreeModel(model) ? t('model.free') : vendorName(t, vendorOf(model));
  return `${model.name} · ${detail}`;
}
