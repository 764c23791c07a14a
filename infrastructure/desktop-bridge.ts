import type { TarnApi } from '../src/shared/ports-api.ts';

declare global {
  var tarn: TarnApi | undefined;
}

/** The window's road to the main process; nothing when the page runs in an ordinary browser. */
export function desktopBridge(): TarnApi | undefined {
  return globalThis.tarn;
}
