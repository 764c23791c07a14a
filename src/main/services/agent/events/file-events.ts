import { isInside } from '../../files/paths.ts';
import { mappingContext } from '../chats/chat-folders.ts';
import type { EventHandler } from './event-handler.ts';

/**
 * The engine doesn't tell who changed the file: every chat that may write there takes it as one that
 * exists.
 */
export const fileEdited: EventHandler = ({ context }, { file }) => {
  if (typeof file !== 'string' || file === '') return;
  const path = mappingContext(context).hostPath(file) ?? file;
  const states = [...context.sessions.values()];
  const owners = new Set(states.map(({ chatId }) => chatId).filter(isOwner));
  for (const { chatId, knownFiles } of states) if (owners.has(chatId)) knownFiles.add(path);

  function isOwner(chatId: string): boolean {
    const chat = context.chat(chatId);
    if (!chat) return false;
    const writable = chat.settings.folders.filter(({ mode }) => mode === 'rw');
    return [context.workFolder(chatId), ...writable.map(folder => folder.path)].some(folder =>
      isInside(path, folder),
    );
  }
};
