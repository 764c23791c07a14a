/** The stand-in as a developer uses it: at a speed that can be read, with a real model if one is set. */
import type { LoopbackServer } from './loopback-server.ts';
import type { ModelServer } from './pass-on.ts';
import { type StandInRouter, serveStandInRouter } from './start.ts';

const PACE = 20;

export function serveForDevelopment(
  server: LoopbackServer,
  folder: string | undefined,
): StandInRouter {
  const modelServer = modelServerFrom(process.env);
  return serveStandInRouter(server, {
    pace: PACE,
    ...(folder && { folder }),
    ...(modelServer && { modelServer }),
  });
}

function modelServerFrom(environment: NodeJS.ProcessEnv): ModelServer | null {
  const { TARN_VERDAL_MODEL_SERVER, TARN_VERDAL_MODEL_KEY, TARN_VERDAL_MODEL } = environment;
  if (!TARN_VERDAL_MODEL_SERVER) return null;
  return {
    url: TARN_VERDAL_MODEL_SERVER.replace(/\/+$/, ''),
    key: TARN_VERDAL_MODEL_KEY ?? '',
    ...(TARN_VERDAL_MODEL && { model: TARN_VERDAL_MODEL }),
  };
}
