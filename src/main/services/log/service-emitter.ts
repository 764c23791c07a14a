import { Emitter } from '../../../shared/emitter.ts';
import { log } from './log.ts';

/** What services tell their listeners through: a listener that fails shows in the log. */
export class ServiceEmitter<T> extends Emitter<T> {
  constructor() {
    super(reportListenerError);
  }
}

export function reportListenerError(error: unknown): void {
  const detail = error instanceof Error ? (error.stack ?? error.message) : String(error);
  log(`service event listener failed: ${detail}`);
}
