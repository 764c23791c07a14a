/** The one way into the port methods, for every caller. */
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { Core } from '../core/core.ts';
import { callLimits } from './call-limits.ts';
import type { MethodTable } from './method-table.ts';
import { portCallError } from './port-call-error.ts';

export interface DispatchServices {
  readonly table: MethodTable;
  /** Whether the application has begun to close: no call starts any more. */
  readonly closing: () => boolean;
}

export function createDispatch({ table, closing }: DispatchServices): Core['dispatch'] {
  return async (method, args, options) => {
    if (closing()) throw new Error('application-closing');
    const entry = typeof method === 'string' ? table.get(method) : undefined;
    if (typeof method !== 'string' || !entry || !Array.isArray(args)) {
      throw new VerdalError('unknown-port-method', 'unknown port method');
    }
    const strictLimits = options?.strictLimits !== false;
    try {
      return await callLimits.run(strictLimits, () => entry(args));
    } catch (error) {
      throw portCallError(method, error);
    }
  };
}
