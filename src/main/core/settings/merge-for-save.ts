import type {
  SettingsDocument,
  SettingsSaveBaseline,
} from '../../../domain/settings/settings-document.ts';
import { mergeSettings } from '../../../domain/settings/settings-merge.ts';
import { LEGACY_DEFAULT_MODEL_ID } from '../../../domain/tasks/task-settings.ts';
import { equal } from '../../../shared/unknown-values.ts';
import {
  appSettings,
  legacySettingsForClient,
} from '../../ports/validators/settings/settings-document.ts';

type Fields = Readonly<Record<string, unknown>>;

/**
 * The fields to save for a page that changed the document it had loaded: its own changes, on top of
 * what others stored since. Fails with "settings-conflict" when both changed the same value.
 */
export function mergeSettingsForSave(
  storedDocument: SettingsDocument,
  sent: SettingsDocument,
  { legacyDefaultModelPlaceholder, ...loaded }: SettingsSaveBaseline,
): SettingsDocument {
  const canonical = legacyDefaultModelPlaceholder ? canonicalAutomaticModel : unchanged;
  const incoming = canonical(sent);
  const baseline = canonical(loaded);

  const view = legacySettingsForClient(storedDocument);
  // What pages send has passed these checks, which leave out what only the main process may say,
  // such as the state of a connector: unless the stored side has too, everything looks changed.
  const current: Fields = { ...appSettings(view, false, storedDocument) };
  const merged = mergeSettings<SettingsDocument>({ ...baseline, ...current }, incoming, baseline);

  // Pages see less than is stored: what comes back as it was shown must not replace it.
  return Object.fromEntries(
    Object.entries(merged).filter(([key, value]) => !equal(value, current[key])),
  );
}

/** A page may show the old default model as the automatic choice: both then mean the same. */
function canonicalAutomaticModel(document: SettingsDocument): SettingsDocument {
  const { defaultTask } = document;
  if (defaultTask?.modelId !== LEGACY_DEFAULT_MODEL_ID) return document;
  return { ...document, defaultTask: { ...defaultTask, modelId: '' } };
}

function unchanged(document: SettingsDocument): SettingsDocument {
  return document;
}
