/** Brings the user's own agents and a task's language tools into the engine that runs the task. */
import { customAgentKey } from '../../../../domain/agent/agents.ts';
import { portableLanguageTools } from '../../../../domain/language-tools/language-tools.ts';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type RuntimeOptions,
  runtimeOptionsSchema,
} from '../../../../domain/servers/runtime-options.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { LanguageTools } from '../../../../domain/tasks/task-settings.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { remoteAgentDefinition } from './agent-definition.ts';
import { applyRuntimeOptions } from './apply-runtime-options.ts';
import { adjustSubagents } from './engine-subagents.ts';

const APPLY_MS = 70_000;
const VERIFY_MS = 10_000;
const IN_FORCE = 204;

export interface WantedOptions {
  /** Work that shares an engine has the same scope. */
  readonly scope: string;
  readonly client: RemoteClients;
  readonly directory: string;
  /** Their models are named as the engine does, with the provider. */
  readonly profiles: readonly AgentProfile[];
  readonly languageTools?: LanguageTools | undefined;
  /** Whether another task works in the same engine at this moment. */
  readonly busy: () => boolean;
  /** The engine of an environment, whose server changes it for us. */
  readonly managed: boolean;
}

export class ManagedRemoteOptions {
  readonly #queue = new SerialQueue();

  /** Gives the engine's name of each agent, by the key that the agent has here. */
  async prepare(wanted: WantedOptions): Promise<ReadonlyMap<string, string>> {
    const { profiles, languageTools, scope } = wanted;
    if (profiles.length === 0 && !languageTools) return new Map();
    return this.#queue.run(scope, () => prepare(wanted));
  }

  /** Gives whether the engine has to load the folder again. */
  adjustSubagents(
    { scope, client, busy }: Pick<WantedOptions, 'scope' | 'client' | 'busy'>,
    mayAct: boolean,
  ): Promise<boolean> {
    return this.#queue.run(scope, () => adjustSubagents(client, mayAct, busy));
  }
}

async function prepare(wanted: WantedOptions): Promise<ReadonlyMap<string, string>> {
  const { profiles, languageTools, client, directory, busy, managed } = wanted;
  const defined = profiles.map(profile => ({ profile, ...remoteAgentDefinition(profile) }));
  const options: RuntimeOptions = {
    definitions: Object.fromEntries(defined.map(({ name, config }) => [name, config])),
    ...(languageTools && { languageTools: portableLanguageTools(languageTools) }),
  };
  runtimeOptionsSchema.parse(options);
  if (managed) {
    await askEnvironment(client, directory, options, busy());
  } else {
    await assertModels(client, directory, options);
    await applyRuntimeOptions(client, directory, options, busy);
  }
  return new Map(defined.map(({ profile, name }) => [customAgentKey(profile.id), name]));
}

async function assertModels(
  { v2 }: RemoteClients,
  directory: string,
  { definitions }: RuntimeOptions,
): Promise<void> {
  const wanted = Object.values(definitions).flatMap(({ model }) => model ?? []);
  if (wanted.length === 0) return;
  const { data } = await v2.provider.list({ directory });
  const offered = (data?.all ?? []).flatMap(({ id, models }) =>
    isRecord(models) ? Object.keys(models).map(model => `${id}/${model}`) : [],
  );
  if (!wanted.every(model => offered.includes(model))) {
    throw new VerdalError('remote-model-unavailable');
  }
}

async function askEnvironment(
  client: RemoteClients,
  directory: string,
  options: RuntimeOptions,
  isBusy: boolean,
): Promise<void> {
  const ask = async (verifyOnly: boolean, limit: number) => {
    const query = new URLSearchParams({ directory });
    const url = `${client.baseUrl.replace(/\/+$/, '')}/tarn/managed-options?${query}`;
    const answer = await client.fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ ...options, ...(verifyOnly && { verifyOnly }) }),
      signal: AbortSignal.timeout(limit),
    });
    await answer.body?.cancel();
    return answer.status === IN_FORCE;
  };
  let isInForce: boolean;
  try {
    isInForce = await ask(isBusy, APPLY_MS);
  } catch (error) {
    if (portErrorCode(error) !== 'remote-connection-failed') throw error;
    // The server may have done it all the same.
    if (await ask(true, VERIFY_MS).catch(() => false)) return;
    throw error;
  }
  if (isInForce) return;
  throw new VerdalError(
    isBusy ? 'remote-managed-config-busy' : 'remote-managed-config-unconfirmed',
  );
}
