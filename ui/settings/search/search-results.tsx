import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { Icon } from '../../kit/icon.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { SETTINGS_SECTIONS } from '../sections.ts';
import type { SearchResult } from './settings-search.ts';
import './search-results.css';

interface SearchResultsProps {
  readonly results: readonly SearchResult[];
  /** There may be more in a moment. */
  readonly isLoading: boolean;
  readonly onOpen: (result: SearchResult) => void;
}

export function SearchResults({ results, isLoading, onOpen }: SearchResultsProps) {
  const t = useT();
  if (results.length === 0) {
    return isLoading ? (
      <LoadingBox />
    ) : (
      <PaneEmpty icon="search" title={t('settings.searchEmpty')} />
    );
  }
  return (
    <ul className="settings-results" aria-label={t('settings.searchResults')}>
      {results.map(result => (
        <li key={`${result.section} ${result.label}`}>
          <button type="button" className="settings-result" onClick={() => onOpen(result)}>
            <Icon name={SETTINGS_SECTIONS[result.section]?.icon ?? 'settings'} size={18} />
            <span className="settings-result-text">
              <strong>{result.label}</strong>
              <span className="setting-hint">{result.title}</span>
            </span>
            <Icon name="chevronRight" size={16} />
          </button>
        </li>
      ))}
    </ul>
  );
}
