import { catalogConnector } from '../../../domain/connectors/connector-catalog.ts';
import type { ConnectorImportScan } from '../../../domain/connectors/connector-imports.ts';
import { LEGACY_DEFAULT_MODEL_ID } from '../../../domain/tasks/task-settings.ts';
import { mergeSettingsForSave } from '../../core/settings/merge-for-save.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';
import { legacySettingsForClient } from '../validators/settings/settings-document.ts';

export function settingsMethods({
  settings,
  saveSettings,
  connectors,
}: Pick<PortContext, 'settings' | 'saveSettings' | 'connectors'>): PortHandlers<'settings'> {
  return {
    async 'settings.load'() {
      // A copy: whoever asks from inside this process must not hold the live document.
      const view = structuredClone(legacySettingsForClient(settings.doc));
      const explicit = view.defaultTask?.modelId === LEGACY_DEFAULT_MODEL_ID;
      return explicit ? { ...view, explicitDefaultModel: true } : view;
    },

    async 'settings.connectConnector'(id, apiKey) {
      const entry = catalogConnector(id) ?? fail('unknown catalog connector');
      if (apiKey !== undefined && entry.auth !== 'api-key') {
        return fail('connector does not accept an API key');
      }
      return connectors.connectCatalog(id, apiKey);
    },

    // Nothing but the scan itself leaves this process: the rest holds commands and keys.
    'settings.scanConnectorImports': async () => (await scanImports()).scan,

    async 'settings.importConnector'(key) {
      const { scan, apiKeys, servers } = await scanImports(key);
      const item = scan.items.find(found => found.key === key);
      const server = servers.get(key);
      if (item?.kind === 'hosted' && item.connectorId !== undefined && server) {
        return connectors.connectHosted(item.connectorId, item.name, server);
      }
      const entry = item?.kind === 'catalog' && catalogConnector(item.catalogId ?? '');
      if (!entry) return fail('unknown connector import');
      return connectors.connectCatalog(entry.id, apiKeys.get(key));
    },

    'settings.disconnectConnector': id => connectors.disconnect(id),

    async 'settings.save'(document, baseline, hostSelection) {
      const afterSave = await settings.queued(() =>
        saveSettings(
          baseline ? mergeSettingsForSave(settings.doc, document, baseline) : document,
          hostSelection,
        ),
      );
      await afterSave();
    },
  };
}

/** All of them, or afresh those of the file that holds the one to import. */
async function scanImports(importKey?: string): Promise<ConnectorImportScan> {
  const { scanConnectorImports } = await import(
    '../../services/connectors/imports/scan-connector-imports.ts'
  );
  return scanConnectorImports(importKey === undefined ? {} : { importKey });
}
