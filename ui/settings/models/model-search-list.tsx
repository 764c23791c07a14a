import { type ReactNode, useId, useMemo, useState } from 'react';
import { modelCatalogue } from '../../../src/application/models/model-sections.ts';
import { vendorName } from '../../../src/application/texts/names.ts';
import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import { freeQuotaExhausted, hasFreeQuota } from '../../../src/domain/models/model-choice.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ProviderIcon } from '../../kit/provider-icon.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { FreeQuotaCard } from './free-quota-card.tsx';
import { ModelRows } from './model-rows.tsx';

const FREE = 'free';
const NONE: ReadonlySet<string> = new Set();

/** The whole catalogue in groups. A search opens those that it finds, and leaves no trace. */
export function ModelSearchList({ models }: { readonly models: readonly RouterModel[] }) {
  const t = useT();
  const quota = useStore(state => state.balance?.freeQuota ?? null);
  const [query, setQuery] = useState('');
  const [opened, setOpened] = useState<ReadonlySet<string>>(() => new Set([FREE]));
  const [closedInSearch, setClosedInSearch] = useState(NONE);
  const { free, vendors } = useMemo(
    () => modelCatalogue({ models, quota, query }, t),
    [models, quota, query, t],
  );
  const searching = query.trim() !== '';
  const fold = (group: string) => ({
    open: searching ? !closedInSearch.has(group) : opened.has(group),
    onFlip: () =>
      searching
        ? setClosedInSearch(flipped(closedInSearch, group))
        : setOpened(flipped(opened, group)),
  });

  return (
    <>
      <TextField
        icon="search"
        value={query}
        placeholder={t('model.search')}
        aria-label={t('model.search')}
        spellCheck={false}
        onChange={event => {
          setQuery(event.target.value);
          setClosedInSearch(NONE);
        }}
      />
      <div>
        {free.length + vendors.length === 0 && (
          <p className="models-none" role="status">
            {t('model.noResults')}
          </p>
        )}
        {free.length > 0 && (
          <ModelGroup
            {...fold(FREE)}
            title={t('model.free')}
            count={free.length}
            aside={quota && hasFreeQuota(quota) && <FreeQuotaCard quota={quota} />}
          >
            <ModelRows models={free} catalog={models} spent={freeQuotaExhausted(quota)} />
          </ModelGroup>
        )}
        {vendors.map(({ vendor, models: offered }) => (
          <ModelGroup
            key={vendor}
            {...fold(`vendor:${vendor}`)}
            icon={<ProviderIcon vendor={vendor} size={16} />}
            title={vendorName(t, vendor)}
            count={offered.length}
          >
            <ModelRows models={offered} />
          </ModelGroup>
        ))}
      </div>
    </>
  );
}

interface ModelGroupProps {
  readonly open: boolean;
  readonly onFlip: () => void;
  readonly icon?: ReactNode;
  readonly title: string;
  readonly count: number;
  readonly aside?: ReactNode;
  readonly children: ReactNode;
}

function ModelGroup({ open, onFlip, icon, title, count, aside, children }: ModelGroupProps) {
  const id = useId();
  return (
    <div className="models-group">
      <div className="models-group-head">
        <button type="button" aria-expanded={open} aria-controls={id} onClick={onFlip}>
          <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} />
          {icon && <span aria-hidden="true">{icon}</span>}
          {title} <span className="models-group-count">{count}</span>
        </button>
        {aside}
      </div>
      <div id={id} hidden={!open}>
        {open && children}
      </div>
    </div>
  );
}

function flipped(groups: ReadonlySet<string>, group: string): ReadonlySet<string> {
  return new Set(
    groups.has(group) ? [...groups].filter(other => other !== group) : [...groups, group],
  );
}
