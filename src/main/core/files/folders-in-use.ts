import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import type { SettingsDocument } from '../../../domain/settings/settings-document.ts';

/** Every folder that the user picked before the application kept a list of them. */
export function foldersInUse(
  chats: readonly Pick<ChatRecord, 'settings'>[],
  { defaultTask, grantedFolders = [], recentFolders = [], projects = [] }: SettingsDocument,
): readonly string[] {
  return [
    ...chats.flatMap(({ settings }) => settings.folders.map(({ path }) => path)),
    ...(defaultTask?.folders ?? []).map(({ path }) => path),
    ...grantedFolders.map(({ path }) => path),
    ...recentFolders,
    ...projects.map(({ path }) => path),
  ];
}
