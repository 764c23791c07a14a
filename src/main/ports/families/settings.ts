import { notAvailable } from '../../../domain/ports/not-available.ts';
import { LEGACY_DEFAULT_MODEL_ID } from '../../../domain/tasks/task-settings.ts';
import { mergeSettingsForSave } from '../../core/settings/merge-for-save.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { legacySettingsForClient } from '../validators/settings/settings-document.ts';

export function settingsMethods({
  settings,
  saveSettings,
}: Pick<PortContext, 'settings' | 'saveSettings'>): PortHandlers<'settings'> {
  return {
    async 'settings.load'() {
      // A copy: whoever asks from inside this process must not hold the live document.
      const view = structuredClone(legacySettingsForClient(settings.doc));
      const explicit = view.defaultTask?.modelId === LEGACY_DEFAULT_MODEL_ID;
      return explicit ? { ...view, explicitDefaultModel: true } : view;
    },

    'settings.connectConnector': connectorsToCome,
    'settings.scanConnectorImports': connectorsToCome,
    'settings.importConnector': connectorsToCome,
    'settings.disconnectConnector': connectorsToCome,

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

async function connectorsToCome(): Promise<never> {
  throw notAvailable('Connecting a connector');
}
