import type { SettingsDocument, SettingsSaveBaseline } from '../../settings/settings-document.ts';

export interface SettingsContract {
  load(): LoadedSettings | null;
  /** With a baseline only what differs from it is changed. */
  save(
    document: SettingsDocument,
    baseline?: SettingsSaveBaseline | undefined,
    hostSelection?: string,
  ): void;
  connectConnector(catalogId: string, apiKey?: string): unknown;
  scanConnectorImports(): unknown;
  importConnector(key: string): unknown;
  disconnectConnector(id: string): unknown;
}

export interface LoadedSettings extends SettingsDocument {
  /** The default model is the user's own choice, though earlier versions stored it unasked. */
  readonly explicitDefaultModel?: boolean;
}
