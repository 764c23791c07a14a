import { useMemo, useSyncExternalStore } from 'react';
import type { AppState } from '../../src/application/app/app-state.ts';
import type { AppStore } from '../../src/application/app/app-store.ts';

export type Selector<Value> = (state: AppState) => Value;

/** Draws the component again when the selected value is another one than before. */
export function useStoreSelector<Value>(store: AppStore, selector: Selector<Value>): Value {
  const read = useMemo(() => snapshotSelector(store, selector), [store, selector]);
  return useSyncExternalStore(store.subscribe, read, read);
}

/** Runs the selector once for each snapshot, however often it is asked. */
function snapshotSelector<Value>(store: AppStore, selector: Selector<Value>): () => Value {
  let last: { readonly state: AppState; readonly value: Value } | undefined;
  return () => {
    const state = store.get();
    if (last?.state !== state) last = { state, value: selector(state) };
    return last.value;
  };
}
