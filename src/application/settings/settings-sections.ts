/** Which pages the settings have, and where each of them makes sense. */
import type { Capabilities } from '../ports/capabilities.ts';

export type SettingsSectionId =
  | 'account'
  | 'usage'
  | 'models'
  | 'agents'
  | 'code'
  | 'commands'
  | 'skills'
  | 'connectors'
  | 'memory'
  | 'isolation'
  | 'folders'
  | 'permissions'
  | 'servers'
  | 'remote'
  | 'appearance'
  | 'notifications'
  | 'startup'
  | 'archive'
  | 'about'
  | 'updates';

type Rule = (capabilities: Capabilities) => boolean;

/** A section without a rule makes sense everywhere. */
const SETTINGS_SECTION_RULES: { readonly [Id in SettingsSectionId]?: Rule } = {
  isolation: ({ localPlace }) => localPlace,
  folders: ({ localPlace }) => localPlace,
  permissions: ({ localPlace, transcription, controlled }) =>
    localPlace || (transcription !== null && !controlled),
  remote: ({ controlled }) => !controlled,
  startup: ({ windowControls, controlled }) => windowControls || controlled !== undefined,
  updates: ({ updates }) => updates,
};

export function isSettingsSectionAvailable(
  id: SettingsSectionId,
  capabilities: Capabilities,
): boolean {
  return SETTINGS_SECTION_RULES[id]?.(capabilities) ?? true;
}
