import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { type ResourceRequest, useRequest } from './resource-request.ts';

interface ResourceState<Value> {
  /** Null until it is loaded. */
  readonly value: Value | null;
  /** What the last load failed with; null when it didn't. */
  readonly error: unknown;
  readonly loading: boolean;
}

export interface Resource<Value> extends ResourceState<Value> {
  reload(): void;
}

export interface ResourceOptions {
  /** Shows the old value while a new one is loaded, as long as the scope is the same. */
  readonly keep?: boolean;
  readonly scope?: unknown;
  /** Waits until the inputs have rested for so long. */
  readonly delayMs?: number;
  /** Loads nothing for now, and gives up a load that is under way. */
  readonly paused?: boolean;
  /** After a pause, doesn't load again what was loaded before it. */
  readonly reuseOnResume?: boolean;
}

/** A state belongs to the request that it was loaded for. */
interface RequestState<Value> extends ResourceState<Value> {
  readonly request: ResourceRequest;
}

const NOTHING = { value: null, error: null, loading: false } as const;

/**
 * Loads a value for the current inputs; answers for older ones are dropped. Only other `deps` load
 * again, not another function. Without a function there is nothing to load.
 */
export function useResource<Value>(
  load: ((signal: AbortSignal) => Promise<Value>) | null,
  deps: readonly unknown[],
  options: ResourceOptions = {},
): Resource<Value> {
  const { keep = false, delayMs = 0, paused = false, reuseOnResume = false, scope } = options;
  const [revision, setRevision] = useState(0);
  const request = useRequest({ active: load !== null, deps, scope, keep, delayMs, revision });
  const [state, setState] = useState<RequestState<Value> | null>(null);
  const settled = useRef<ResourceRequest>(null);
  const loadNow = useEffectEvent(async (signal: AbortSignal) => load?.(signal) ?? null);

  useEffect(() => {
    if (!request.active) {
      setState(last => (last?.request === request ? last : { request, ...NOTHING }));
      return;
    }
    if (paused || (reuseOnResume && settled.current === request)) return;
    const abort = new AbortController();
    const show = (change: Partial<ResourceState<Value>>) =>
      setState(last => ({ request, ...NOTHING, value: keptValue(last, request), ...change }));
    const settle = (outcome: Partial<ResourceState<Value>>) => {
      if (abort.signal.aborted) return;
      settled.current = request;
      show(outcome);
    };
    const begin = () => {
      if (abort.signal.aborted) return;
      loadNow(abort.signal).then(
        value => settle({ value }),
        (error: unknown) => settle({ error }),
      );
    };
    show({ loading: true });
    const timer = request.delayMs > 0 ? setTimeout(begin, request.delayMs) : undefined;
    if (timer === undefined) queueMicrotask(begin);
    return () => {
      abort.abort();
      clearTimeout(timer);
    };
  }, [request, paused, reuseOnResume]);

  const { value, error, ...shown } = shownState(state, request);
  const loading = shown.loading && !paused;
  const reload = useCallback(() => setRevision(last => last + 1), []);
  return useMemo(() => ({ value, error, loading, reload }), [value, error, loading, reload]);
}

function shownState<Value>(
  state: RequestState<Value> | null,
  request: ResourceRequest,
): ResourceState<Value> {
  if (!request.active) return NOTHING;
  if (state?.request === request) return state;
  return { value: keptValue(state, request), error: null, loading: true };
}

function keptValue<Value>(
  state: RequestState<Value> | null,
  { keep, scope }: ResourceRequest,
): Value | null {
  return keep && state && Object.is(state.request.scope, scope) ? state.value : null;
}
