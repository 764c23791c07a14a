import type { SpeechModels } from '../../service/service-parts.ts';

/** Where no speech models are to be had. */
export const noModels: SpeechModels = {
  state: () => ({ status: 'unavailable' }),
  root: () => '',
  usable: () => false,
  needsCheck: () => false,
  distrust() {},
  async install() {
    throw new Error('local-unavailable');
  },
  pause() {},
  dispose() {},
};
