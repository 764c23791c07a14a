/** The connectors of the catalogue that the engine starts as commands. */
import {
  type ConnectorCatalogEntry,
  catalogConnector,
} from '../../../../domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { connectorServer, sanitizeIds } from './connector-names.ts';
import type { ConnectorNames, LocalMcpSpec } from './engine-config.ts';
import { selectedConnectors } from './tool-servers.ts';

const MEMORY_FILE = '.tarn-mcp-memory.jsonl';

/** An environment in the guest image has their programs installed; elsewhere a command fetches them. */
export function catalogLocalMcp(
  connectors: readonly ConnectorEntry[],
  settings: TaskSettings,
  guestImage: boolean,
  workFolder: string,
  grantedRoots: readonly string[],
  names: ConnectorNames = sanitizeIds(connectors.map(({ id }) => id)),
): readonly LocalMcpSpec[] {
  return selectedConnectors(connectors, settings).flatMap(({ id, catalogId }) => {
    const entry = catalogId === undefined ? undefined : catalogConnector(catalogId);
    if (entry?.transport !== 'local' || !entry.command || !entry.binary) return [];
    const program = guestImage ? [entry.binary] : entry.command;
    return {
      id: connectorServer(id, names),
      command: [...program, ...foldersFor(entry, workFolder, grantedRoots)],
      ...(entry.id === 'memory' && { environment: memoryIn(workFolder) }),
    };
  });
}

function foldersFor(
  { id }: ConnectorCatalogEntry,
  workFolder: string,
  grantedRoots: readonly string[],
): readonly string[] {
  return id === 'filesystem' ? [...new Set([workFolder, ...grantedRoots])] : [];
}

function memoryIn(workFolder: string): Readonly<Record<string, string>> {
  return { MEMORY_FILE_PATH: `${workFolder.replaceAll('\\', '/')}/${MEMORY_FILE}` };
}
