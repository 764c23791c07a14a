import { useEffect, useRef, useState } from 'react';
import {
  OptimisticResource,
  type ResourceSnapshot,
} from '../../src/application/app/optimistic-resource.ts';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';

/** What a resource belongs to: the same key of another owner is another value. */
interface Place {
  readonly owner: object;
  readonly key: string;
}

interface Opened<Value> extends Place {
  readonly resource: OptimisticResource<Value>;
}

export interface OptimisticResourceState<Value> extends ResourceSnapshot<Value> {
  refresh(): Promise<Value | null>;
  mutate<Result>(change: (value: Value) => Value, run: () => Promise<Result>): Promise<Result>;
}

const LOADING = { value: null, error: null, loading: true } as const;

/** Loads the value that `key` names, and again for another key; changes of it are shown at once. */
export function useOptimisticResource<Value>(
  owner: object,
  key: string,
  load: () => Promise<Value>,
): OptimisticResourceState<Value> {
  const opened = useRef<Opened<Value>>(null);
  const latestLoad = useRef(load);
  const [state, setState] = useState<(Place & ResourceSnapshot<Value>) | null>(null);
  const isHere = (place: Place | null) => place?.owner === owner && place.key === key;

  useEffect(() => {
    latestLoad.current = load;
  });
  useEffect(() => {
    const resource = new OptimisticResource<Value>(
      () => latestLoad.current(),
      snapshot => setState({ owner, key, ...snapshot }),
    );
    opened.current = { owner, key, resource };
    // It is shown as the error.
    resource.refresh().catch(() => {});
    return () => {
      resource.dispose();
      if (opened.current?.resource === resource) opened.current = null;
    };
  }, [owner, key]);

  const current = () => (isHere(opened.current) ? opened.current?.resource : undefined);
  const { value, error, loading } = state && isHere(state) ? state : LOADING;
  return {
    value,
    error,
    loading,
    refresh: async () => (await current()?.refresh()) ?? null,
    mutate: async (change, run) => {
      const resource = current();
      if (!resource) throw new VerdalError('operation-cancelled');
      return resource.mutate(change, run);
    },
  };
}
