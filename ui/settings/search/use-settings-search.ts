import { useMemo } from 'react';
import type { AppState } from '../../../src/application/app/app-state.ts';
import { equal } from '../../../src/shared/unknown-values.ts';
import { useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import type { LoadedSettings } from '../dialog/loaded-settings.tsx';
import { settingsNavGroups } from '../dialog/navigation.ts';
import { SETTINGS_SECTIONS } from '../sections.ts';
import type { SearchScope } from './search-labels.ts';
import {
  type LabelsOfSections,
  type SearchResult,
  settingsSearchEntries,
  settingsSearchResults,
} from './settings-search.ts';

const NOTHING: LabelsOfSections = [];

/** The settings that match a query; none while it is blank. */
export function useSettingsSearch(query: string, loaded: LoadedSettings): readonly SearchResult[] {
  const t = useT();
  const labels = useLabels(query.trim() !== '', loaded);
  const entries = useMemo(() => settingsSearchEntries(t, labels), [t, labels]);
  return useMemo(() => settingsSearchResults(entries, query), [entries, query]);
}

/** The store changes with every word of an answer, what the pages show hardly ever. */
function useLabels(isNeeded: boolean, loaded: LoadedSettings): LabelsOfSections {
  const capabilities = useCapabilities();
  const select = useMemo(() => {
    if (!isNeeded) return () => NOTHING;
    let last = NOTHING;
    return (state: AppState) => {
      const next = labelsOfSections({ capabilities, state, loaded });
      if (!equal(next, last)) last = next;
      return last;
    };
  }, [isNeeded, capabilities, loaded]);
  return useStore(select);
}

/** What can be found right now, in the order of the list at the side. */
export function labelsOfSections(scope: SearchScope): LabelsOfSections {
  return settingsNavGroups(scope.capabilities)
    .flatMap(({ sections }) => sections)
    .map(({ id }) => [
      id,
      (SETTINGS_SECTIONS[id]?.search?.(scope) ?? []).filter(label => label !== false),
    ]);
}
