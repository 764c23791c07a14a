/** The computer or server whose skills or connectors a page of the settings shows. */
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import {
  readServerValue,
  storeServerValue,
  subscribeServerValues,
} from '../../../src/application/servers/server-values.ts';
import {
  firstServerPlace,
  LOCAL_PLACE_ID,
  listPlaces,
  placeIdOf,
  type TaskPlace,
} from '../../../src/application/tasks/places.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useResource } from '../../app/use-resource.ts';
import { isConnectedDirectly } from '../servers/server-status.ts';

export interface FeaturePlace {
  /** A server's connection, or empty for this computer. */
  readonly selected: string;
  readonly setSelected: (id: string) => void;
  readonly places: readonly TaskPlace[];
  readonly connection: RemoteConnectionInfo | undefined;
  readonly isRemote: boolean;
  /** There is neither this computer nor a server. */
  readonly isNone: boolean;
  /** On the server; empty until it is known. */
  readonly directory: string;
  /** What was read from the place belongs to this. */
  readonly cacheScope: string;
  readonly error: unknown;
  readonly loading: boolean;
  readonly ready: boolean;
}

/** Begins with the place of the task on the screen, and goes with it until the user chooses one. */
export function useFeaturePlace(): FeaturePlace {
  const { servers } = useApp();
  const { localPlace } = useCapabilities();
  const { target, remote, connections } = useActiveTaskPlace();
  const email = useStore(({ auth }) => (auth.kind === 'signed-in' ? auth.user.email : null));
  const places = listPlaces(connections, { localPlace });
  const ofTask = placeIdOf(target);
  const fallback = localPlace ? LOCAL_PLACE_ID : (firstServerPlace(places)?.id ?? '');
  const initial = ofTask || fallback;
  const [choice, setChoice] = useState({ initial, selected: initial });
  const chosen = choice.initial === initial ? choice.selected : initial;
  // The server may have been removed meanwhile.
  const selected = places.some(({ id }) => id === chosen) ? chosen : fallback;

  const connection = connections.find(({ id }) => id === selected);
  const isDirect = connection !== undefined && isConnectedDirectly(connection);
  const cacheScope = `capabilityTarget|${JSON.stringify([email, selected, connection?.address])}`;
  const known = useSyncExternalStore(subscribeServerValues, () =>
    readServerValue<string>(servers, cacheScope),
  );
  const taskDirectory = remote && remote.connectionId === selected ? remote.directory : undefined;
  const needsTarget = isDirect && taskDirectory === undefined && known === undefined;
  const fetched = useResource(
    needsTarget
      ? async () => {
          const place = await servers.defaultTarget(selected);
          if (place.kind === 'remote') storeServerValue(servers, cacheScope, place.directory);
        }
      : null,
    [servers, cacheScope, needsTarget],
  );
  const directory = taskDirectory ?? known ?? '';
  const isRemote = selected !== LOCAL_PLACE_ID;
  const error = needsTarget ? fetched.error : null;
  return {
    selected,
    setSelected: id => setChoice({ initial, selected: id }),
    places,
    connection,
    isRemote,
    isNone: !isRemote && !localPlace,
    directory,
    cacheScope,
    error,
    loading: isDirect && directory === '' && error === null,
    ready: isRemote ? isDirect && directory !== '' : localPlace,
  };
}

/** What was read before the place was there is read again once it is; another key is read anyway. */
export function useRefreshWhenReady(
  ready: boolean,
  key: string,
  refresh: () => Promise<unknown>,
): void {
  const refreshNow = useEffectEvent(() => void refresh().catch(() => {}));
  const last = useRef({ ready, key });
  useEffect(() => {
    const before = last.current;
    last.current = { ready, key };
    if (ready && !before.ready && before.key === key) refreshNow();
  }, [ready, key]);
}
