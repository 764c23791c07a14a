import type { ModelServer } from './pass-on.ts';

/** The real model server that the developer's environment names, if any. */
export function modelServerFrom(environment: NodeJS.ProcessEnv): ModelServer | null {
  const { TARN_VERDAL_MODEL_SERVER, TARN_VERDAL_MODEL_KEY, TARN_VERDAL_MODEL } = environment;
  if (!TARN_VERDAL_MODEL_SERVER) return null;
  return {
    url: TARN_VERDAL_MODEL_SERVER.replace(/\/+$/, ''),
    key: TARN_VERDAL_MODEL_KEY ?? '',
    ...(TARN_VERDAL_MODEL && { model: TARN_VERDAL_MODEL }),
  };
}
