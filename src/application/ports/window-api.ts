import type { WindowApi } from '../../shared/ports-api.ts';
import type { Capabilities } from './capabilities.ts';

const unsubscribe = () => {};

/** Stands where a page has no window of its own, such as in a browser's tab. */
export const INERT_WINDOW: WindowApi = {
  minimize() {},
  toggleMaximize() {},
  close() {},
  dictate: async () => false,
  getState: async () => ({ maximized: false, focused: true }),
  onStateChange: () => unsubscribe,
  onCommand: () => unsubscribe,
  onOpenSettings: () => unsubscribe,
  onSettingsChanged: () => unsubscribe,
};

/** What screens do with their window. An older bridge may lack some of it. */
export function createWindowApi(
  { windowControls, dictation }: Pick<Capabilities, 'windowControls' | 'dictation'>,
  bridge: Partial<WindowApi> = {},
): WindowApi {
  return {
    ...INERT_WINDOW,
    ...(windowControls && bridge),
    dictate: async on => dictation === 'system' && ((await bridge.dictate?.(on)) ?? false),
  };
}
