/** Builds all that guards and serves the user's files. */
import { join } from 'node:path';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import type { SettingsDocument } from '../../../domain/settings/settings-document.ts';
import { AttachmentRegistry } from '../../services/attachments/attachment-registry.ts';
import { FileAccess } from '../../services/files/file-access.ts';
import { FolderGrants } from '../../services/files/folder-grants.ts';
import { log } from '../../services/log/log.ts';
import { Previews } from '../../services/previews/previews.ts';
import type { Profile } from '../open-profile.ts';

/** The height of the pictures that stand for attached images. */
const THUMBNAIL_PX = 96;

export interface Files {
  readonly grants: FolderGrants;
  readonly access: FileAccess;
  readonly previews: Previews;
  readonly attachmentRegistry: AttachmentRegistry;
}

export function createFiles({ platform, store, settings, machineData, userData }: Profile): Files {
  const seed = () => foldersInUse(store.listChats(), settings.doc);
  // The machine's folder holds the data of every profile, this one's too.
  const grants = new FolderGrants(store, seed, log, machineData);
  const access = new FileAccess({
    grants: () => grants.places(),
    workRoot: join(userData, 'work'),
  });
  const attachmentRegistry = new AttachmentRegistry(
    join(userData, 'attachments'),
    async path => platform.thumbnail?.(path, THUMBNAIL_PX),
    { log, roots: () => access.roots() },
  );
  return { grants, access, previews: new Previews(access), attachmentRegistry };
}

/** Every folder that the user picked before the application kept a list of them. */
function foldersInUse(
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
