/** What the engine of a server is told of our router, and whether that still holds. */
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import { subagentDefinitions } from '../../../../domain/permissions/permission-policy.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { APPLICATION_NAME } from '../../../../shared/build-settings.ts';
import { isTarnClientHeader, TARN_CLIENT_HEADER } from '../../../../shared/tarn-client.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { buildConfig } from '../../opencode/config/build-config.ts';
import type { EngineConfig } from '../../opencode/config/engine-config.ts';
import { buildTarnModelCatalog } from '../../opencode/config/model-table.ts';
import { engineModel, PROVIDER_ID, routerProvider } from '../../opencode/config/router-provider.ts';
import { breakSubstitution } from '../../opencode/config/substitution.ts';
import { DEFAULT_SYSTEM_PROMPT } from '../../opencode/prompts/default-system-prompt.ts';

type Json = Readonly<Record<string, unknown>>;

/** What the router offers to the key of a server. */
export interface RouterOffer {
  readonly routerUrl: string;
  readonly models: readonly [RouterModel, ...RouterModel[]];
}

export interface Provisioning
  extends Pick<
    EngineConfig,
    'agent' | 'permission' | 'enabled_providers' | 'model' | 'small_model'
  > {
  readonly provider: { readonly [PROVIDER_ID]: Json };
}

/**
 * The tool servers of the engine stay out of it: it hands them out with their secrets filled in, and
 * keeps those that an update doesn't name.
 */
export function provisioningDocument(offer: RouterOffer, client: string): Provisioning {
  const { routerUrl, models } = offer;
  const model = engineModel((models.find(one => one.default) ?? models[0]).id);
  const { agent } = buildConfig({
    routerOrigin: routerUrl,
    models,
    settings: { ...DEFAULT_TASK_SETTINGS, approvals: 'always' },
    connectors: [],
    hostBridge: null,
    localMcp: [],
    instructionsPath: null,
    systemPrompt: DEFAULT_SYSTEM_PROMPT,
    liveSettings: true,
  });
  const entry = providerEntry(offer);
  const headers = { ...entry.options.headers, [TARN_CLIENT_HEADER]: client };
  const document = {
    agent,
    permission: { question: 'allow' },
    enabled_providers: [PROVIDER_ID],
    model,
    small_model: model,
    provider: { [PROVIDER_ID]: { ...entry, options: { ...entry.options, headers } } },
  } as const;
  const text = JSON.stringify(document);
  // The names of models come from outside, and the engine would fill in files of the server.
  if (breakSubstitution(text) !== text) throw new VerdalError('agent-config-substitution-invalid');
  return document;
}

/** The header by which the engine tells our router who asks; undefined when it has no good one. */
export function clientHeaderIn(config: unknown): string | undefined {
  const { headers } = recordOf(recordOf(entryIn(config)).options);
  const value = recordOf(headers)[TARN_CLIENT_HEADER];
  return isTarnClientHeader(value) ? value : undefined;
}

/** An update only ever adds: what else the entry holds has to go first. Null without any. */
export function surplusIn(config: unknown, { provider }: Provisioning): Json | null {
  const wanted = provider[PROVIDER_ID];
  const surplus = Object.entries(recordOf(entryIn(config))).filter(([key, value]) => {
    if (!Object.hasOwn(wanted, key)) return true;
    return (key === 'options' || key === 'models') && !includesKeys(wanted[key], value);
  });
  if (surplus.length === 0) return null;
  const cleared = Object.fromEntries(surplus.map(([key]) => [key, null]));
  return { provider: { [PROVIDER_ID]: cleared } };
}

/** Fails unless an engine with this configuration uses our router, and nothing but it. */
export function assertProvisioned(config: unknown, offer: RouterOffer): void {
  const { npm, name: _, options, models, whitelist, ...others } = recordOf(entryIn(config));
  const expected = providerEntry(offer);
  const { headers, ...ownOptions } = recordOf(options);
  const { [TARN_CLIENT_HEADER]: client, ...ownHeaders } = recordOf(headers);
  const holds =
    isSame(recordOf(config).enabled_providers, [PROVIDER_ID]) &&
    Object.keys(others).length === 0 &&
    npm === expected.npm &&
    isSame({ ...ownOptions, headers: ownHeaders }, expected.options) &&
    (client === undefined || isTarnClientHeader(client)) &&
    Array.isArray(whitelist) &&
    whitelist.length === expected.whitelist.length &&
    expected.whitelist.every(id => whitelist.includes(id)) &&
    Object.entries(expected.models).every(([id, model]) => isSame(recordOf(models)[id], model));
  if (!holds) throw new VerdalError('remote-router-config-overridden');
}

/**
 * Whether the engine has been told all of it. What subagents may do changes with the tasks that work
 * there: to set it back would end them.
 */
export function isProvisioned(config: unknown, document: Provisioning): boolean {
  if (includesDefinition(config, document)) return true;
  const { general, explore } = subagentDefinitions('allow');
  const agent = {
    ...document.agent,
    general: { ...document.agent?.general, ...general },
    explore: { ...document.agent?.explore, ...explore },
  };
  return includesDefinition(config, { ...document, agent });
}

/** Whether the actual value holds all of the expected one; it may hold more, but for lists. */
export function includesDefinition(actual: unknown, expected: unknown): boolean {
  if (Array.isArray(expected)) {
    return (
      Array.isArray(actual) &&
      actual.length === expected.length &&
      expected.every((value, index) => includesDefinition(actual[index], value))
    );
  }
  if (!isRecord(expected)) return actual === expected;
  // The engine leaves out what is empty.
  if (Object.keys(expected).length === 0 && actual === undefined) return true;
  return (
    isRecord(actual) &&
    Object.entries(expected).every(([key, value]) => includesDefinition(actual[key], value))
  );
}

function isSame(actual: unknown, expected: unknown): boolean {
  return includesDefinition(actual, expected) && includesDefinition(expected, actual);
}

function includesKeys(wanted: unknown, held: unknown): boolean {
  if (!isRecord(held)) return true;
  return (
    isRecord(wanted) &&
    Object.entries(held).every(
      ([key, value]) => Object.hasOwn(wanted, key) && includesKeys(wanted[key], value),
    )
  );
}

/** The key isn't in it: the engine keeps that by itself. */
function providerEntry({ routerUrl, models }: RouterOffer) {
  const table = buildTarnModelCatalog(models);
  const { options, ...entry } = routerProvider(routerUrl, table);
  const { apiKey: _, headers, ...ownOptions } = options;
  return {
    ...entry,
    options: { ...ownOptions, headers: { ...headers, 'X-Title': `${APPLICATION_NAME} Server` } },
    whitelist: models.map(({ id }) => id),
  };
}

function entryIn(config: unknown): unknown {
  return recordOf(recordOf(config).provider)[PROVIDER_ID];
}

function recordOf(value: unknown): Json {
  return isRecord(value) ? value : {};
}
