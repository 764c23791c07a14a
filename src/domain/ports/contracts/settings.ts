import type { ConnectorImports } from '../../connectors/connector-imports.ts';
import type {
  ConnectorEntry,
  SettingsDocument,
  SettingsSaveBaseline,
} from '../../settings/settings-document.ts';

export interface SettingsContract {
  load(): LoadedSettings | null;
  /** With a baseline only what differs from it is changed. */
  save(
    document: SettingsDocument,
    baseline?: SettingsSaveBaseline | undefined,
    hostSelection?: string,
  ): void;
  /** The connector as it is stored once it is connected. */
  connectConnector(catalogId: string, apiKey?: string): ConnectorEntry;
  scanConnectorImports(): ConnectorImports;
  /** The key of an item of the scan. */
  importConnector(key: string): ConnectorEntry;
  /** Of the catalogue, or imported. Its credentials are forgotten. */
  disconnectConnector(id: string): void;
}

interface LoadedSettings extends SettingsDocument {
  /** The default model is the user's own choice, though earlier versions stored it unasked. */
  readonly explicitDefaultModel?: boolean;
}
