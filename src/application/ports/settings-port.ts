/**
 * Earlier versions stored one certain model where the choice was automatic. Windows see such a
 * default as automatic, unless it is known to be the user's choice, and save it back as it was.
 */
import type { PortClient } from '../../domain/ports/port-contract.ts';
import type {
  SettingsDocument,
  SettingsSaveBaseline,
} from '../../domain/settings/settings-document.ts';
import { LEGACY_DEFAULT_MODEL_ID } from '../../domain/tasks/task-settings.ts';
import type { SettingsPort } from './app-ports.ts';

/** What the stored model stands for; null while another one is stored. */
type LegacyModel = 'automatic' | 'explicit' | null;

export function settingsPort(host: PortClient<'settings'>): SettingsPort {
  let legacy: LegacyModel = null;
  let revision = 0;

  return {
    ...host,

    connectConnector: (id, apiKey) =>
      apiKey === undefined ? host.connectConnector(id) : host.connectConnector(id, apiKey),

    async load() {
      const asked = ++revision;
      const loaded = await host.load();
      if (!loaded) return null;
      const { explicitDefaultModel, ...document } = loaded;
      const stored = legacyOf(document, explicitDefaultModel === true || legacy === 'explicit');
      if (asked === revision) legacy = stored;
      return stored === 'automatic' ? withModel(document, '') : document;
    },

    async save(document, baseline, hostSelection) {
      const isPick = isLegacy(document) && !isLegacy(baseline);
      const isSameModel = !baseline || modelOf(document) === modelOf(baseline);
      const saved = isSameModel ? restored(document) : document;
      const based = isPick ? baseline : markedBaseline(baseline);
      if (hostSelection !== undefined) await host.save(saved, based, hostSelection);
      else if (based) await host.save(saved, based);
      else await host.save(saved);
      const model = modelOf(saved);
      if (!isPick && (model === undefined || model === LEGACY_DEFAULT_MODEL_ID)) return;
      revision++;
      legacy = isPick ? 'explicit' : null;
    },
  };

  function restored(document: SettingsDocument): SettingsDocument {
    const isShownAutomatic = legacy === 'automatic' && modelOf(document) === '';
    return isShownAutomatic ? withModel(document, LEGACY_DEFAULT_MODEL_ID) : document;
  }

  function markedBaseline(baseline?: SettingsDocument): SettingsSaveBaseline | undefined {
    if (!baseline) return undefined;
    const stored = restored(baseline);
    return stored === baseline ? baseline : { ...stored, legacyDefaultModelPlaceholder: true };
  }
}

function legacyOf(document: SettingsDocument, isExplicit: boolean): LegacyModel {
  if (!isLegacy(document)) return null;
  return isExplicit ? 'explicit' : 'automatic';
}

function isLegacy(document: SettingsDocument | undefined): boolean {
  return modelOf(document) === LEGACY_DEFAULT_MODEL_ID;
}

function modelOf(document: SettingsDocument | undefined): string | undefined {
  return document?.defaultTask?.modelId;
}

function withModel(document: SettingsDocument, modelId: string): SettingsDocument {
  const { defaultTask } = document;
  return defaultTask ? { ...document, defaultTask: { ...defaultTask, modelId } } : document;
}
