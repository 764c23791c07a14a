/** The last look at a configuration before an engine gets it. */
import { isRecord } from '../../../../shared/unknown-values.ts';
import {
  CONFIG_DOCUMENT_LIMIT_BYTES,
  isHttpUrl,
  REFUSAL_CONFIG,
  SKILLS_CONFIG,
} from './engine-config.ts';
import { MESSAGES_NPM } from './model-table.ts';
import { PROVIDER_NPM } from './router-provider.ts';
import { substitutionIssue } from './substitution.ts';

const TOP_LEVEL_KEYS: readonly string[] = [
  '$schema',
  'model',
  'small_model',
  'autoupdate',
  'share',
  'snapshot',
  'enabled_providers',
  'provider',
  'permission',
  'agent',
  'mcp',
  'tools',
  'instructions',
  'lsp',
  'formatter',
  'skills',
  'experimental',
];
/** Always the same, where they are set at all. */
const FIXED_SETTINGS = { skills: SKILLS_CONFIG, experimental: REFUSAL_CONFIG };
const NODES_MAX = 8192;
const DEPTH_MAX = 12;

type Fields = Readonly<Record<string, unknown>>;

/** Why the engine must not get the configuration: the first fault found. Null when it may. */
export function configIssue(config: unknown): string | null {
  if (!isRecord(config)) return 'config must be an object';
  const foreign = Object.keys(config).find(key => !TOP_LEVEL_KEYS.includes(key));
  if (foreign !== undefined) return `config.${foreign} is not a managed runtime setting`;
  return (
    new ValueWalk().issue(config, 'config', 0) ??
    firstIssue(FIXED_SETTINGS, (key, value) => fixedIssue(key, config[key], value)) ??
    firstIssue(config.provider, providerIssue) ??
    firstIssue(config.mcp, toolServerIssue) ??
    sizeIssue(config)
  );
}

/** Looks at every value, but at no more than the engine's start has time for. */
class ValueWalk {
  #nodes = 0;

  issue(value: unknown, path: string, depth: number): string | null {
    this.#nodes += 1;
    if (this.#nodes > NODES_MAX) return 'too many nodes';
    if (depth > DEPTH_MAX) return `${path}: too deep`;
    if (value === null || typeof value === 'boolean') return null;
    if (typeof value === 'number') return Number.isFinite(value) ? null : `${path}: number`;
    if (typeof value === 'string') return textIssue(value, path);
    if (Array.isArray(value)) {
      return firstOf(value.entries(), ([index, item]) =>
        this.issue(item, `${path}[${index}]`, depth + 1),
      );
    }
    if (!isRecord(value)) return `${path}: not a plain object`;
    return firstOf(Object.entries(value), ([key, item]) => {
      const itemPath = `${path}.${key}`;
      // The engine replaces references in the names of values just the same.
      return textIssue(key, itemPath) ?? this.issue(item, itemPath, depth + 1);
    });
  }
}

function textIssue(text: string, path: string): string | null {
  const issue = text.includes('\0') ? 'NUL' : substitutionIssue(text);
  return issue && `${path}: ${issue}`;
}

function fixedIssue(key: string, value: unknown, fixed: unknown): string | null {
  const expected = JSON.stringify(fixed);
  if (value === undefined || JSON.stringify(value) === expected) return null;
  return `config.${key} must be ${expected}`;
}

function providerIssue(id: string, provider: unknown): string | null {
  const path = `config.provider.${id}`;
  if (!isRecord(provider)) return `${path} must be an object`;
  if (provider.npm !== PROVIDER_NPM) return `${path}.npm is not the OpenAI-compatible SDK`;
  const { baseURL } = isRecord(provider.options) ? provider.options : {};
  if (!isHttpUrl(baseURL)) return `${path}.options.baseURL must be an http(s) URL`;
  return firstIssue(provider.models, (modelId, model) => {
    if (!isRecord(model) || !('provider' in model) || selectsMessages(model.provider)) return null;
    return `${path}.models.${modelId}.provider may only select ${MESSAGES_NPM}`;
  });
}

function selectsMessages(provider: unknown): boolean {
  return isRecord(provider) && Object.keys(provider).length === 1 && provider.npm === MESSAGES_NPM;
}

function toolServerIssue(name: string, server: unknown): string | null {
  const path = `config.mcp.${name}`;
  if (!isRecord(server)) return `${path} must be an object`;
  const { type, url, command } = server;
  switch (type) {
    case 'remote':
      return isHttpUrl(url) ? null : `${path}.url must be an http(s) URL`;
    case 'local':
      return isCommandLine(command) ? null : `${path}.command must be a command line`;
    default:
      return `${path}.type must be remote or local`;
  }
}

function isCommandLine(value: unknown): boolean {
  return Array.isArray(value) && value.length > 0 && value.every(word => typeof word === 'string');
}

function sizeIssue(config: Fields): string | null {
  const size = Buffer.byteLength(JSON.stringify(config));
  if (size <= CONFIG_DOCUMENT_LIMIT_BYTES) return null;
  return `конфиг слишком большой для передачи через окружение (${size} из ${CONFIG_DOCUMENT_LIMIT_BYTES} байт), сократите каталог моделей/коннекторов`;
}

function firstIssue(
  entries: unknown,
  issueOf: (name: string, entry: unknown) => string | null,
): string | null {
  if (!isRecord(entries)) return null;
  return firstOf(Object.entries(entries), ([name, entry]) => issueOf(name, entry));
}

function firstOf<Item>(
  items: Iterable<Item>,
  issueOf: (item: Item) => string | null,
): string | null {
  for (const item of items) {
    const issue = issueOf(item);
    if (issue !== null) return issue;
  }
  return null;
}
