/** The tool servers that the engine starts or reaches. */
import type { ConnectorEntry } from '../../../../domain/settings-document.ts';
import type { TaskSettings } from '../../../../domain/task-settings.ts';
import { sanitizeIds } from './connector-names.ts';
import type { ConnectorNames, LocalMcpEntry, LocalMcpSpec } from './engine-config.ts';

export function catalogLocalMcp(
  connectors: readonly ConnectorEntry[],
  _settings: TaskSettings,
  _guestImage: boolean,
  _workFolder: string,
  _grantedRoots: readonly string[],
  _names: ConnectorNames = sanitizeIds(connectors.map(({ id }) => id)),
): readonly LocalMcpSpec[] {
  throw new Error('catalogue-connectors-not-built');
}

export function localMcpConfig({ command, environment }: LocalMcpSpec): LocalMcpEntry {
  return {
    type: 'local',
    command: [...command],
    enabled: true,
    ...(environment && { environment: { ...environment } }),
  };
}
