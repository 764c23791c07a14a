import { useEffect, useState, useSyncExternalStore } from 'react';
import { SaveScheduler, type SaveState } from '../../../src/application/calls/save-scheduler.ts';

export interface Saves {
  readonly scheduler: SaveScheduler;
  readonly state: SaveState;
  /** Only while something isn't saved. */
  readonly error: unknown;
}

/** Whatever ends the page: what was typed last is saved. */
export function useSaveScheduler(): Saves {
  const [scheduler] = useState(() => new SaveScheduler());
  const state = useSyncExternalStore(scheduler.subscribe, scheduler.state);
  useEffect(() => {
    const flush = () => void scheduler.flush();
    addEventListener('pagehide', flush);
    return () => {
      removeEventListener('pagehide', flush);
      flush();
    };
  }, [scheduler]);
  return { scheduler, state, error: state === 'error' ? scheduler.error : undefined };
}
