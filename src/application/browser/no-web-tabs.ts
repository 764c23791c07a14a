import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { WebTabsApi } from '../../shared/web-tabs.ts';

/** Stands where a window can't show pages of the web. */
export const NO_WEB_TABS: WebTabsApi = {
  open: async () => {
    throw new VerdalError('feature-not-available');
  },
  attach() {},
  act: async () => {},
  onEvent: () => () => {},
};
