import { useState } from 'react';

/** What one load is for: another request is another load. */
export interface ResourceRequest {
  /** Whether there is anything to load. */
  readonly active: boolean;
  readonly deps: readonly unknown[];
  readonly scope: unknown;
  readonly keep: boolean;
  readonly delayMs: number;
  /** Rises with every reload. */
  readonly revision: number;
}

/** The same object as long as nothing in it has changed. */
export function useRequest(next: ResourceRequest): ResourceRequest {
  const [request, setRequest] = useState(next);
  if (sameRequest(request, next)) return request;
  setRequest(next);
  return next;
}

function sameRequest(a: ResourceRequest, b: ResourceRequest): boolean {
  return (
    a.active === b.active &&
    a.keep === b.keep &&
    a.revision === b.revision &&
    a.delayMs === b.delayMs &&
    Object.is(a.scope, b.scope) &&
    a.deps.length === b.deps.length &&
    a.deps.every((value, index) => Object.is(value, b.deps[index]))
  );
}
