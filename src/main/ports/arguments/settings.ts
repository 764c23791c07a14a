import { type FamilyParsers, optional } from '../argument-parser.ts';
import { requestId, text } from '../validators/port-parsers.ts';
import { connectorApiKey } from '../validators/settings/settings-connectors.ts';
import { appSettings, settingsSaveBaseline } from '../validators/settings/settings-document.ts';

export const SETTINGS_ARGUMENTS = {
  load: [],
  connectConnector: [text(100), optional(connectorApiKey)],
  scanConnectorImports: [],
  importConnector: [text(512)],
  disconnectConnector: [text(100)],
  save: [appSettings, optional(settingsSaveBaseline), optional(requestId)],
} as const satisfies FamilyParsers<'settings'>;
