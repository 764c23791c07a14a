/** The engine's only provider of models: our router. */
import { APPLICATION_NAME, PRODUCT_URL } from '../../../../shared/build-settings.ts';
import type { EngineModelTable, EngineProvider } from './engine-config.ts';
import { ROUTER_KEY_REFERENCE } from './substitution.ts';

export const PROVIDER_ID = 'tarn';
export const PROVIDER_NPM = '@ai-sdk/openai-compatible';
const TARN_PROVIDER_TIMEOUT_MS = 15 * 60_000;

/** The engine would otherwise end an answer after five minutes of silence, and models think longer. */
const PROVIDER_TIMEOUTS = {
  timeout: TARN_PROVIDER_TIMEOUT_MS,
  headerTimeout: TARN_PROVIDER_TIMEOUT_MS,
  chunkTimeout: TARN_PROVIDER_TIMEOUT_MS,
} as const;

export function routerProvider(routerOrigin: string, models: EngineModelTable): EngineProvider {
  return {
    npm: PROVIDER_NPM,
    name: 'Tarn LLM',
    options: {
      baseURL: `${routerOrigin.replace(/\/+$/, '')}/v1`,
      apiKey: ROUTER_KEY_REFERENCE,
      headers: { 'X-Title': APPLICATION_NAME, 'HTTP-Referer': PRODUCT_URL },
      ...PROVIDER_TIMEOUTS,
    },
    models,
  };
}

/** The name by which the engine is asked for a model of the router. */
export function engineModel(modelId: string): string {
  return `${PROVIDER_ID}/${modelId}`;
}
