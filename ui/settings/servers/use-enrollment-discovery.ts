import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import {
  type EnrollmentDiscoveryState,
  type EnrollmentWatch,
  IDLE_DISCOVERY,
} from '../../../src/application/servers/enrollment-discovery.ts';
import { useApp } from '../../app/app-context.tsx';
import { useInterval } from '../../app/use-interval.ts';

const PERIOD_MS = 10_000;

export interface EnrollmentDiscoveryView extends EnrollmentDiscoveryState {
  refresh(): void;
}

/** Looks for a server that the user is enrolling, until it is there. */
export function useEnrollmentDiscovery(onDone: () => void): EnrollmentDiscoveryView {
  const { servers, store } = useApp();
  const discovery = useMemo(() => servers.enrollmentDiscovery(store), [servers, store]);
  const [state, setState] = useState(IDLE_DISCOVERY);
  const watch = useRef<EnrollmentWatch>(null);
  const done = useEffectEvent(onDone);
  useEffect(() => {
    const own = discovery.watch(setState, () => done());
    watch.current = own;
    return () => {
      own.stop();
      watch.current = null;
    };
  }, [discovery]);
  useInterval(() => void watch.current?.poll(), PERIOD_MS);
  return { ...state, refresh: () => void watch.current?.refresh() };
}
