/** What the user has opened or chosen in a feed. It outlives the rows, which come and go with scrolling. */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { ScopedUiStore } from './scoped-ui-store.ts';

interface Scope {
  readonly store: ScopedUiStore;
  readonly path: string;
}

export type SetScopedState<Value> = (next: Value | ((current: Value) => Value)) => void;

const ScopeContext = createContext<Scope | null>(null);
const NOTHING_STORED = Symbol('nothing stored');

interface ScopedStateProviderProps {
  readonly scope: string;
  readonly children: ReactNode;
}

/** The outermost provider owns the values; those inside it only keep equal keys apart. */
export function ScopedStateProvider({ scope, children }: ScopedStateProviderProps) {
  const { store, path } = useScope();
  const inner = useMemo(() => ({ store, path: `${path}/${scope}` }), [store, path, scope]);
  return <ScopeContext value={inner}>{children}</ScopeContext>;
}

/** Like `useState`, but `initial` holds, and may change, for as long as nothing was set. */
export function useScopedState<Value>(
  key: string,
  initial: Value,
): readonly [Value, SetScopedState<Value>] {
  const { store, path } = useScope();
  const fullKey = `${path}/${key}`;
  const subscribe = useCallback(
    (listener: () => void) => store.subscribe(fullKey, listener),
    [store, fullKey],
  );
  const stored = useSyncExternalStore(subscribe, () =>
    store.get<Value | typeof NOTHING_STORED>(fullKey, NOTHING_STORED),
  );
  const set = useCallback<SetScopedState<Value>>(
    next => store.set(fullKey, next instanceof Function ? next(store.get(fullKey, initial)) : next),
    [store, fullKey, initial],
  );
  return [stored === NOTHING_STORED ? initial : stored, set];
}

function useScope(): Scope {
  const around = useContext(ScopeContext);
  const [scope] = useState(() => around ?? { store: new ScopedUiStore(), path: '' });
  return around ?? scope;
}
