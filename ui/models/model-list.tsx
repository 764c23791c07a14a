/** The models that a search has left: free ones, favourites, and the others by their vendors. */
import { type ReactNode, useState } from 'react';
import {
  type ModelSections,
  type VendorGroup,
  vendorsOpenAtFirst,
} from '../../src/application/models/model-sections.ts';
import { vendorName } from '../../src/application/texts/names.ts';
import type { FreeQuota, RouterModel } from '../../src/domain/account/router-records.ts';
import {
  hasFreeQuota,
  type ServerModel,
  serverModelId,
} from '../../src/domain/models/model-choice.ts';
import type { ModelVendor } from '../../src/domain/models/model-vendor.ts';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { ProviderIcon } from '../kit/provider-icon.tsx';
import { FreeQuotaNote } from './free-quota-note.tsx';
import { ModelRow } from './model-row.tsx';
import { NamedModelRow } from './named-model-row.tsx';
import './model-list.css';

interface ModelListProps {
  readonly sections: ModelSections;
  readonly chosenId: string;
  /** Of a server that tells no more of them. */
  readonly named: readonly ServerModel[];
  readonly quota: FreeQuota | null;
  /** Nothing that was found is folded away. */
  readonly searching: boolean;
  /** All that there is has come. */
  readonly settled: boolean;
  readonly onChoose: (model: RouterModel) => void;
  readonly onChooseNamed: (model: ServerModel) => void;
}

export function ModelList(props: ModelListProps) {
  const { sections, chosenId, named, quota, searching, settled, onChoose, onChooseNamed } = props;
  const t = useT();
  const { free, favourites, vendors } = sections;
  const [openAtFirst] = useState(() => vendorsOpenAtFirst(sections, chosenId));
  const [flipped, setFlipped] = useState<Partial<Record<ModelVendor, boolean>>>({});
  const isOpen = (vendor: ModelVendor) => searching || (flipped[vendor] ?? openAtFirst(vendor));
  const rows = (models: readonly RouterModel[], grouped = false) =>
    models.map(model => (
      <ModelRow
        key={model.id}
        model={model}
        chosen={model.id === chosenId}
        quota={quota}
        grouped={grouped}
        onChoose={onChoose}
      />
    ));

  if (named.length + free.length + favourites.length + vendors.length === 0) {
    return !settled ? null : (
      <p className="model-list-empty" role="status">
        {t('model.noResults')}
      </p>
    );
  }
  return (
    <div role="listbox" aria-label={t('model.title')}>
      {named.map(model => (
        <NamedModelRow
          key={serverModelId(model)}
          model={model}
          chosen={serverModelId(model) === chosenId}
          onChoose={onChooseNamed}
        />
      ))}
      {free.length > 0 && (
        <Section title={t('model.free')}>
          {quota && hasFreeQuota(quota) && <FreeQuotaNote quota={quota} />}
          {rows(free)}
        </Section>
      )}
      {favourites.length > 0 && <Section title={t('model.favourites')}>{rows(favourites)}</Section>}
      {vendors.length > 0 && (
        <Section title={t('model.vendors')}>
          {vendors.map(group => (
            <div key={group.vendor} role="none">
              <VendorHead
                group={group}
                open={isOpen(group.vendor)}
                holdsChosen={group.models.some(({ id }) => id === chosenId)}
                onFlip={() => setFlipped({ ...flipped, [group.vendor]: !isOpen(group.vendor) })}
              />
              {isOpen(group.vendor) && rows(group.models, true)}
            </div>
          ))}
        </Section>
      )}
    </div>
  );
}

function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of a list box is no part of a form
    <div role="group" aria-label={title}>
      <h2 className="task-popover-title">{title}</h2>
      {children}
    </div>
  );
}

interface VendorHeadProps {
  readonly group: VendorGroup;
  readonly open: boolean;
  readonly holdsChosen: boolean;
  readonly onFlip: () => void;
}

function VendorHead({ group, open, holdsChosen, onFlip }: VendorHeadProps) {
  const t = useT();
  return (
    <button
      type="button"
      aria-expanded={open}
      tabIndex={-1}
      className="task-popover-row model-list-vendor"
      onClick={onFlip}
    >
      <span aria-hidden="true" className="model-list-mark">
        <ProviderIcon vendor={group.vendor} size={16} />
      </span>
      {vendorName(t, group.vendor)} <span className="model-list-count">{group.models.length}</span>
      {holdsChosen && <span className="model-list-current" title={t('model.vendorCurrent')} />}
      <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} />
    </button>
  );
}
