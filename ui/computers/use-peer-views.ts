import { useEffect, useMemo } from 'react';
import { PEER_REFRESH_MS } from '../../src/application/computers/peers-controller.ts';
import { type PeerComputer, peerComputers } from '../../src/domain/computers/peers.ts';
import { useHomeApp, useHomeStore } from '../app/app-context.tsx';
import { setVisibleInterval } from '../app/visible-interval.ts';

/** The account's other computers with their chats and decisions, read anew while they are shown. */
export function usePeerViews(): readonly PeerComputer[] {
  const { peers, sources } = useHomeApp();
  const devices = useHomeStore(state => state.peers.state.devices);
  const views = useHomeStore(state => state.peers.views);
  /** Another computer can be read, or this one may do something else there. */
  const reach = devices
    .map(({ id, presence }) => `${id}:${presence}:${views[id]?.level ?? ''}`)
    .join('|');

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is read depends on it
  useEffect(() => {
    const refresh = () => {
      peers.prefetch(true);
      void sources.refresh();
    };
    refresh();
    return setVisibleInterval(refresh, PEER_REFRESH_MS);
  }, [peers, sources, reach]);

  return useMemo(() => peerComputers(devices, views), [devices, views]);
}
