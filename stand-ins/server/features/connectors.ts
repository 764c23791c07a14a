/** The connectors of a server: kept whole, and given to its engine when a task is about to use them. */
import { join } from 'node:path';
import { z } from 'zod';
import { apiKeyRequest } from '../../../src/domain/connectors/connector-api-key.ts';
import { catalogConnector } from '../../../src/domain/connectors/connector-catalog.ts';
import type { RemoteConnector } from '../../../src/domain/servers/server-connectors.ts';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import { GUEST_NODE } from '../engine.ts';
import type { AskEngine } from '../projects/leases.ts';
import { handedOver } from './handed-over.ts';

const idSchema = z.string().regex(/^[0-9a-f]{32}$/);
const definitionSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('local'),
    command: z.array(z.string()).min(1),
    environment: z.record(z.string(), z.string()),
    enabled: z.boolean(),
    timeout: z.int(),
  }),
  z.strictObject({
    type: z.literal('remote'),
    url: z.url({ protocol: /^https$/ }),
    headers: z.record(z.string(), z.string()),
    oauth: z.literal(false),
    enabled: z.boolean(),
    timeout: z.int(),
  }),
]);
const recordSchema = z.strictObject({
  id: idSchema,
  name: z.string(),
  url: z.string(),
  command: z.array(z.string()).optional(),
  catalogId: z.string().optional(),
  definition: definitionSchema,
});
type ConnectorRecord = z.infer<typeof recordSchema>;

const whichSchema = z.object({ id: idSchema });
const credentialsSchema = z.object({
  tokens: z.object({ access_token: z.string() }).optional(),
  apiKey: z.string().optional(),
});

export class Connectors {
  readonly #home: string;
  readonly #ask: AskEngine;
  readonly #kept: KeptState<ConnectorRecord[]>;
  /** The directories in which the engine has been given a connector. */
  readonly #places = new Map<string, Set<string>>();

  constructor(folder: string, home: string, ask: AskEngine) {
    this.#home = home;
    this.#ask = ask;
    this.#kept = new KeptState(join(folder, 'connectors.json'), z.array(recordSchema), []);
  }

  readonly operations = {
    'connectors.list': () =>
      this.#kept.value.map(
        ({ id, name, url, command, catalogId, definition }): RemoteConnector => ({
          ...{ id, name, url, enabled: definition.enabled, status: 'unknown', toolCount: null },
          ...(catalogId !== undefined && { catalogId }),
          ...(command && { hosted: 'command' }),
        }),
      ),

    'connectors.publish': async (payload: unknown) => {
      const { id, record } = parsed(whichSchema.extend({ record: recordSchema }), payload);
      if (record.id !== id) throw new Refusal(400, 'invalid-connector-record');
      await this.#forget(id);
      this.#keep(record);
      return { nativeAuth: false };
    },

    'connectors.save': async (payload: unknown) => {
      const { id } = parsed(whichSchema, payload);
      this.#keep(parsed(recordSchema, await handedOver(this.#home, `tarn_connector_${id}`)));
      return { saved: true };
    },

    'connectors.remove': async (payload: unknown) => {
      const { id, reportLegacy } = parsed(
        whichSchema.extend({ reportLegacy: z.boolean().default(false) }),
        payload,
      );
      await this.#forget(id);
      return reportLegacy ? { nativeAuth: false } : { removed: true };
    },

    'connectors.prepare': async (payload: unknown) => {
      const { directory, ids } = parsed(
        z.object({ directory: z.string(), ids: z.array(idSchema) }),
        payload,
      );
      for (const id of ids) await this.#give(id, directory);
      return { prepared: ids };
    },
  };

  /** One that works already would start anew, and lose what it was doing for others. */
  async #give(id: string, directory: string): Promise<void> {
    const record = this.#kept.value.find(kept => kept.id === id);
    if (!record?.definition.enabled) throw new Refusal(409, 'remote-connector-unavailable');
    const name = nameOf(id);
    const states = parsed(
      z.record(z.string(), z.object({ status: z.string() })),
      await this.#ask(directory, '/mcp'),
    );
    const places = this.#places.get(id) ?? new Set();
    if (places.has(directory) && states[name]?.status === 'connected') return;
    await this.#ask(directory, '/mcp', { name, config: configOf(record) });
    this.#places.set(id, places.add(directory));
  }

  #keep(record: ConnectorRecord): void {
    const others = this.#kept.value.filter(({ id }) => id !== record.id);
    this.#kept.value.splice(0, Infinity, ...others, record);
    this.#kept.save();
  }

  async #forget(id: string): Promise<void> {
    for (const directory of this.#places.get(id) ?? []) {
      await this.#ask(directory, `/mcp/${nameOf(id)}/disconnect`, {});
    }
    this.#places.delete(id);
    const others = this.#kept.value.filter(record => record.id !== id);
    this.#kept.value.splice(0, Infinity, ...others);
    this.#kept.save();
  }
}

function nameOf(id: string): string {
  return `connector_${id}`;
}

/** As the engine takes it here. */
function configOf({ url, catalogId, definition }: ConnectorRecord): object {
  if (definition.type === 'remote') return definition;
  const { command, environment, enabled, timeout } = definition;
  if (catalogId === undefined) {
    const [program = '', ...rest] = command;
    const isNode = program === 'node' || program.endsWith('/node');
    return { ...definition, command: [isNode ? GUEST_NODE : program, ...rest] };
  }
  const given = JSON.parse(environment.TARN_CONNECTOR_CREDENTIALS ?? '{}');
  const { tokens, apiKey } = parsed(credentialsSchema, given);
  const entry = { ...catalogConnector(catalogId), url };
  const keyed = apiKey === undefined ? undefined : apiKeyRequest(entry, apiKey);
  return {
    type: 'remote',
    url: keyed?.endpoint.href ?? url,
    headers: {
      ...keyed?.headers,
      ...(tokens && { authorization: `Bearer ${tokens.access_token}` }),
    },
    ...{ oauth: false, enabled, timeout },
  };
}
