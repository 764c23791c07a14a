import {
  BROWSER_TOOL_NAMES,
  DESKTOP_TOOL_NAMES,
  SERVER_TOOLS,
  TERMINAL_TOOLS,
} from '../../../../domain/agent/agent-tools.ts';
import {
  languageToolsConfig,
  languageToolsOf,
} from '../../../../domain/language-tools/language-tools.ts';
import {
  type EnginePermissions,
  liveToolPermissions,
  permissionFor,
} from '../../../../domain/permissions/permission-policy.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { agentsConfig } from './agents.ts';
import { connectorServer, sanitizeIds } from './connector-names.ts';
import type {
  ConnectorNames,
  EngineConfig,
  EngineConfigInput,
  ToolSwitches,
} from './engine-config.ts';
import { REFUSAL_CONFIG, SKILLS_CONFIG } from './engine-config.ts';
import { buildTarnModelCatalog } from './model-table.ts';
import { engineModel, PROVIDER_ID, routerProvider } from './router-provider.ts';
import { toolServers } from './tool-servers.ts';

const SCHEMA = 'https://opencode.ai/config.json';

/** The whole configuration of an engine for one task. */
export function buildConfig(input: EngineConfigInput): EngineConfig {
  const { settings, liveSettings = false, instructionsPath } = input;
  const { modelId, reasoningEffort } = settings;
  const models = buildTarnModelCatalog(input.models, reasoningEffort, liveSettings, modelId);
  const names = connectorNames(input);
  const policy = { ...input, settings: policySettings(input) };
  return {
    $schema: SCHEMA,
    ...languageToolsConfig(languageToolsOf(settings), input.heldBackServers),
    model: engineModel(modelId),
    small_model: engineModel(modelId),
    autoupdate: false,
    share: 'disabled',
    // It would put files back by itself, whatever has become of them since.
    snapshot: false,
    enabled_providers: [PROVIDER_ID],
    provider: { [PROVIDER_ID]: routerProvider(input.routerOrigin, models) },
    permission: commonPermission(policy, names),
    agent: agentsConfig(policy, models),
    mcp: toolServers(input, names),
    tools: toolSwitches(settings, liveSettings),
    skills: SKILLS_CONFIG,
    experimental: REFUSAL_CONFIG,
    ...(instructionsPath !== null && { instructions: [instructionsPath] }),
  };
}

function connectorNames({ connectors, connectorGateway, connectorIds }: EngineConfigInput) {
  const ids = [...connectors.map(({ id }) => id), ...Object.keys(connectorGateway?.tokens ?? {})];
  return sanitizeIds(ids, connectorIds);
}

/** With live settings the engine asks about everything, and we answer by the settings of then. */
function policySettings({ settings, liveSettings }: EngineConfigInput): TaskSettings {
  return liveSettings ? { ...settings, approvals: 'always' } : settings;
}

/** What holds for every agent, also for the engine's own. */
function commonPermission(
  { settings, grantedRoots, connectorGateway, liveSettings }: EngineConfigInput,
  names: ConnectorNames,
): EnginePermissions {
  // The gateway asks the user itself, with the connector's own words.
  const brokered = Object.keys(connectorGateway?.tokens ?? {});
  return {
    ...permissionFor(settings, grantedRoots),
    question: 'allow',
    'connector_*': 'ask',
    ...Object.fromEntries(brokered.map(id => [`${connectorServer(id, names)}_*`, 'allow'])),
    ...(liveSettings && {
      'host_*': 'ask',
      'browser_*': 'ask',
      'docs_*': 'ask',
      ...liveToolPermissions(false),
    }),
  };
}

function toolSwitches({ tools, network }: TaskSettings, liveSettings: boolean): ToolSwitches {
  if (liveSettings) return { webfetch: true };
  const switchedOff = [
    ...(tools.browser ? [] : BROWSER_TOOL_NAMES),
    ...(tools.servers === false ? SERVER_TOOLS : []),
    ...(tools.terminal === false ? TERMINAL_TOOLS : []),
    ...(tools.computerUse ? [] : DESKTOP_TOOL_NAMES),
  ];
  return {
    webfetch: network.mode !== 'off',
    ...Object.fromEntries(switchedOff.map(name => [`host_${name}`, false])),
  };
}
