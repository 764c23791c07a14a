/** The tool servers that the engine starts as commands, for the start of an environment and for live changes. */
import { delimiter, join } from 'node:path';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { DocumentKit } from '../../documents/document-kit.ts';
import { catalogLocalMcp } from '../../opencode/config/catalogue-connectors.ts';
import type { ConnectorNames, LocalMcpSpec } from '../../opencode/config/engine-config.ts';
import { GUEST_MOUNT_ROOT, GUEST_WORK_DIR, guestImageProgram } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentOptions } from '../agent-options.ts';
import { engineWorkFolder } from './environment-folders.ts';

export const DOCUMENTS_SERVER = 'docs';

export interface ToolServerPlace {
  readonly driver: SandboxDriver;
  readonly settings: TaskSettings;
  /** Where the servers may work. */
  readonly folders: readonly string[];
  readonly connectors: readonly ConnectorEntry[];
  readonly connectorIds: ConnectorNames;
}

export function localToolServers(
  options: Pick<AgentOptions, 'documents' | 'workRoot'>,
  { driver, settings, folders, connectors, connectorIds }: ToolServerPlace,
): readonly LocalMcpSpec[] {
  const inGuestImage = driver.capabilities.level === 'vm';
  const documents = hostDocumentsServer(options, { driver, settings, folders });
  const workFolder = engineWorkFolder(driver);
  return [
    ...(inGuestImage ? guestImageServers(settings) : []),
    ...(documents ? [documents] : []),
    ...catalogLocalMcp(connectors, settings, inGuestImage, workFolder, folders, connectorIds),
  ];
}

/** Null while this computer has no documents kit, and in a virtual machine, which brings its own. */
export function hostDocumentsServer(
  { documents, workRoot }: Pick<AgentOptions, 'documents' | 'workRoot'>,
  { driver, settings, folders }: Pick<ToolServerPlace, 'driver' | 'settings' | 'folders'>,
): LocalMcpSpec | null {
  if (driver.capabilities.level === 'vm' || !settings.tools.documents) return null;
  const kit = documents?.current();
  return kit ? documentsServer(kit, [...folders, engineWorkFolder(driver)], workRoot) : null;
}

function documentsServer(
  { python, soffice }: DocumentKit,
  folders: readonly string[],
  workRoot: string,
): LocalMcpSpec {
  return {
    id: DOCUMENTS_SERVER,
    command: [python, '-m', 'docs_mcp'],
    environment: {
      TARN_DOCS_ROOTS: [...new Set([...folders, workRoot])].join(delimiter),
      TARN_PREVIEW_DIR: join(workRoot, '.previews'),
      PYTHONDONTWRITEBYTECODE: '1',
      PYTHONUTF8: '1',
      // Else a `json.py` in the folder where the server starts would run in it.
      PYTHONSAFEPATH: '1',
      ...(soffice !== null && { TARN_SOFFICE: soffice }),
    },
  };
}

function guestImageServers({ tools }: TaskSettings): readonly LocalMcpSpec[] {
  const roots = `${GUEST_MOUNT_ROOT}:${GUEST_WORK_DIR}`;
  return [
    ...(tools.documents
      ? [
          {
            id: DOCUMENTS_SERVER,
            command: [guestImageProgram('docs-mcp')],
            environment: { TARN_DOCS_ROOTS: roots },
          },
        ]
      : []),
    ...(tools.browser ? [{ id: 'browser', command: [guestImageProgram('tarn-browser-mcp')] }] : []),
  ];
}
