import { useApp } from '../../app/app-context.tsx';
import { type Resource, useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { matchesQuery } from '../search/query.ts';

export type GrantedFolders = Resource<readonly string[]>;

/** Loads while its page is shown, or while a query may mean the button that stands by each folder. */
export function useGrantedFolders(isShown: boolean, query: string): GrantedFolders {
  const t = useT();
  const { ports, capabilities } = useApp();
  const isMeant = capabilities.localPlace && matchesQuery(t('settings.folders.revoke'), query);
  return useResource(() => ports.folders.list(), [ports], {
    keep: true,
    paused: !isShown && !isMeant,
  });
}
