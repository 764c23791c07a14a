/** What the archive asks before it deletes what can't be brought back. */

import { runsOnServer } from '../../../src/application/chats/chat-list.ts';
import type { ChatsController } from '../../../src/application/chats/chats-controller.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';

export interface ArchiveQuestion {
  readonly title: string;
  readonly paragraphs: readonly string[];
  readonly confirm: string;
  readonly run: (chats: ChatsController) => Promise<unknown>;
}

export function removeArchivedQuestion(
  t: Translator,
  archived: readonly ChatRecord[],
): ArchiveQuestion {
  const onServers = archived.filter(runsOnServer).length;
  const here = archived.length - onServers;
  return {
    title: t('settings.archive.removeAllTitle'),
    paragraphs: [
      ...(here > 0 ? [t('settings.archive.removeAllText', { count: here })] : []),
      ...(onServers > 0 ? [t('settings.archive.removeAllServer', { count: onServers })] : []),
    ],
    confirm: t('settings.archive.removeAll'),
    run: chats => chats.removeArchived(),
  };
}

export function purgeDeletedQuestion(
  t: Translator,
  deleted: readonly ChatRecord[],
): ArchiveQuestion {
  return {
    title: t('settings.archive.purgeAllTitle'),
    paragraphs: [
      t('settings.archive.purgeAllText', { count: deleted.length }),
      ...(deleted.some(runsOnServer) ? [t('remote.purgeRetention')] : []),
    ],
    confirm: t('settings.archive.purgeAll'),
    run: chats => chats.purgeDeleted(),
  };
}

export function purgeQuestion(t: Translator, chat: ChatRecord): ArchiveQuestion {
  const text = runsOnServer(chat) ? 'remote.purgeText' : 'settings.archive.purgeOneText';
  return {
    title: t('settings.archive.purgeOneTitle'),
    paragraphs: [t(text, { name: chatTitleText(t, chat) })],
    confirm: t('settings.archive.purge'),
    run: chats => chats.purgeChat(chat.id),
  };
}

/** A server keeps no deleted chats. */
export function removeFromServerQuestion(t: Translator, chat: ChatRecord): ArchiveQuestion {
  return {
    title: t('chats.deleteTitle'),
    paragraphs: [t('chats.deleteServerText', { title: chatTitleText(t, chat) })],
    confirm: t('common.delete'),
    run: chats => chats.removeChat(chat.id),
  };
}
