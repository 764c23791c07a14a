import { createContext, useContext } from 'react';
import type { PeerApps } from '../../../src/application/computers/peer-apps.ts';

export const PeerAppsContext = createContext<PeerApps | undefined>(undefined);

/** Undefined where no other computer can be driven. */
export function usePeerApps(): PeerApps | undefined {
  return useContext(PeerAppsContext);
}
