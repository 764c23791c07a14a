import { useMemo } from 'react';
import { searchEntries } from '../../src/application/search/search-corpus.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { usePeerViews } from '../computers/use-peer-views.ts';
import type { SelectOption } from '../kit/select.tsx';
import { useServerJobs } from '../schedules/use-server-jobs.ts';

/** What can be found, and the places where it lies. */
export function useSearchEntries() {
  const t = useT();
  const chats = useStore(state => state.chats);
  const settings = useStore(state => state.settings);
  const scheduledTasks = useStore(state => state.scheduledTasks);
  const serverJobs = useStore(state => state.serverJobs);
  const decisions = useStore(state => state.decisions);
  const decisionsHeld = useStore(state => state.decisionsHeld);
  const remoteConnections = useStore(state => state.remoteConnections);
  const peers = useStore(state => state.peers);
  const sources = useStore(state => state.sources);
  usePeerViews();
  useServerJobs();
  const entries = useMemo(
    () =>
      searchEntries(t, {
        chats,
        settings,
        scheduledTasks,
        serverJobs,
        decisions,
        decisionsHeld,
        remoteConnections,
        peers,
        sources,
      }),
    [
      t,
      chats,
      settings,
      scheduledTasks,
      serverJobs,
      decisions,
      decisionsHeld,
      remoteConnections,
      peers,
      sources,
    ],
  );
  const places = useMemo<readonly SelectOption<string>[]>(() => {
    const others = new Map(entries.flatMap(({ place }) => (place ? [[place.id, place]] : [])));
    return [
      { value: 'all', label: t('search.place.all') },
      { value: 'local', label: t('search.place.local'), icon: 'monitor' },
      ...[...others.values()].map(({ id, name, icon }) => ({ value: id, label: name, icon })),
    ];
  }, [t, entries]);
  return { entries, places };
}
