/**
 * What sections show that isn't in the store. The dialog loads it, since the search has to know it
 * too: only what the pages show can be found. A section that needs more adds a field.
 */
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import { type GrantedFolders, useGrantedFolders } from '../access/use-granted-folders.ts';
import { type UsageOfPeriod, useUsageOfPeriod } from '../usage/use-usage-of-period.ts';

export interface LoadedSettings {
  readonly usage: UsageOfPeriod;
  readonly folders: GrantedFolders;
}

const LoadedSettingsContext = createContext<LoadedSettings | null>(null);

/** Loads only what the shown section or the query needs. */
export function useLoadSettings(section: SettingsSectionId, query: string): LoadedSettings {
  const usage = useUsageOfPeriod(section === 'usage', query);
  const folders = useGrantedFolders(section === 'folders' || section === 'memory', query);
  return useMemo(() => ({ usage, folders }), [usage, folders]);
}

/** Something that the query may still find is on its way. */
export function isLoading({ usage, folders }: LoadedSettings): boolean {
  return usage.resource.loading || folders.loading;
}

export function LoadedSettingsProvider({
  value,
  children,
}: {
  readonly value: LoadedSettings;
  readonly children: ReactNode;
}) {
  return <LoadedSettingsContext value={value}>{children}</LoadedSettingsContext>;
}

export function useLoadedSettings(): LoadedSettings {
  const loaded = useContext(LoadedSettingsContext);
  if (!loaded) throw new Error('LoadedSettingsProvider missing');
  return loaded;
}
