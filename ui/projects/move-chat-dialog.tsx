import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { chatProjectPath } from '../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { MoveToProjectDialog } from './move-to-project-dialog.tsx';

interface MoveChatDialogProps {
  readonly chat: ChatRecord;
  readonly onClose: () => void;
}

/** Moves one chat, and says where it went. */
export function MoveChatDialog({ chat, onClose }: MoveChatDialogProps) {
  const { projects, toasts } = useApp();
  const current = useStore(state => chatProjectPath(chat, state.settings.chatProjects));
  const move = (key: string | null, name: string | null) => {
    projects.moveChatToProject(chat.id, key);
    if (key === null) toasts.toastKey('chats.movedOut');
    else toasts.toastKey('chats.moved', 'info', { project: name || key });
    onClose();
  };
  return <MoveToProjectDialog current={current} onPick={move} onClose={onClose} />;
}
