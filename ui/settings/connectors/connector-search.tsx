import {
  CONNECTOR_FILTERS,
  type ConnectorFilter,
  connectorFilterCount,
} from '../../../src/application/connectors/connector-filters.ts';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { TextField } from '../../kit/text-field.tsx';

interface ConnectorSearchProps {
  readonly connectors: readonly ConnectorEntry[];
  readonly search: string;
  readonly filter: ConnectorFilter;
  /** How many match both. */
  readonly found: number;
  readonly onSearch: (search: string) => void;
  readonly onFilter: (filter: ConnectorFilter) => void;
}

export function ConnectorSearch(props: ConnectorSearchProps) {
  const { connectors, search, filter, found, onSearch, onFilter } = props;
  const t = useT();
  return (
    <>
      <TextField
        icon="search"
        placeholder={t('settings.connectors.search')}
        aria-label={t('settings.connectors.search')}
        spellCheck={false}
        value={search}
        onChange={event => onSearch(event.target.value)}
      />
      <SegmentedControl
        mode="toggle"
        label={t('settings.connectors.categories')}
        className="connector-filters"
        itemClassName="connector-filter"
        value={filter}
        options={CONNECTOR_FILTERS.map(value => ({
          value,
          label: (
            <>
              <span>{t(`settings.connectors.category.${value}`)}</span>{' '}
              <small>{connectorFilterCount(value, connectors)}</small>
            </>
          ),
        }))}
        onChange={onFilter}
      />
      {search.trim() !== '' && (
        <p role="status" className="item-page-hint">
          {t('settings.connectors.results', { count: found })}
        </p>
      )}
      {found === 0 && <p>{t('settings.connectors.noResults')}</p>}
    </>
  );
}
