import type { ClientPlatform } from '../../../src/application/ports/capabilities.ts';

const TRAY_PLACES = { darwin: 'menuBar', linux: 'topBar', win32: 'tray' } as const;

/** Where a system keeps the icons of programs without a window. */
export function trayPlaceOf(platform: ClientPlatform) {
  return TRAY_PLACES[platform];
}
