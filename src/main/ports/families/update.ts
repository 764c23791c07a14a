import type { PortHandlers } from '../port-arguments.ts';

/** What a build without updates of its own can say. */
const NO_UPDATE = {
  version: null,
  downloaded: false,
  installing: false,
  progress: null,
  manual: null,
  automatic: false,
} as const;

export function updateMethods(): PortHandlers<'update'> {
  return {
    'update.state': async () => NO_UPDATE,
  };
}
