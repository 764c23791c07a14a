/** The models that a managed server gives its engines, all from one router and with the server's key. */
import { z } from 'zod';
import { liveToolPermissions } from '../../../src/domain/permissions/permission-policy.ts';

export interface ServerRouter {
  /** In the clear, or with a certificate that this process trusts. */
  readonly url: string;
  readonly key: string;
}

const modelsSchema = z.object({ data: z.array(z.object({ id: z.string(), name: z.string() })) });
const PROVIDER = 'tarn';

/** Subagents take over only what their chat forbids, not what it is asked about. */
export const SERVER_AGENTS = {
  verdal: { mode: 'primary' },
  'verdal-plan': { mode: 'primary', permission: { edit: 'deny' } },
  general: { permission: liveToolPermissions(false) },
  explore: { permission: liveToolPermissions(true) },
} as const;

export class EngineModels {
  readonly #router: ServerRouter | undefined;

  /** Without a router the engines have only the models that they bring. */
  constructor(router: ServerRouter | undefined) {
    this.#router = router;
  }

  async list() {
    const models = await this.#read();
    return models.map(({ id, name }) => ({ providerId: PROVIDER, modelId: id, name }));
  }

  async config(): Promise<object | undefined> {
    if (!this.#router) return undefined;
    const { url, key } = this.#router;
    const models = (await this.#read()).map(({ id, name }) => [id, { name, tool_call: true }]);
    return {
      permission: { question: 'allow' },
      enabled_providers: [PROVIDER],
      provider: {
        [PROVIDER]: {
          npm: '@ai-sdk/openai-compatible',
          name: 'Models of the server',
          options: { baseURL: `${url}/v1`, apiKey: key },
          models: Object.fromEntries(models),
        },
      },
    };
  }

  async #read(): Promise<z.infer<typeof modelsSchema>['data']> {
    if (!this.#router) return [];
    const { url, key } = this.#router;
    const headers = { authorization: `Bearer ${key}` };
    return modelsSchema.parse(await (await fetch(`${url}/v1/models`, { headers })).json()).data;
  }
}
