import { useMemo } from 'react';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import type { Resource } from '../../app/use-resource.ts';
import { useFileRoots } from '../files/use-file-roots.ts';

export interface TaskRoots {
  readonly chatId: string | null;
  /** Null while the host doesn't know the chat. */
  readonly hostChatId: string | null;
  /** The folders that the user gave the task, and then the chat's own. */
  readonly roots: readonly PaneRoot[];
  readonly workFolder: Resource<string>;
}

export function useTaskRoots(): TaskRoots {
  const { chats } = useApp();
  const chatId = useStore(state => state.activeChatId);
  const hostChatId = useStore(() =>
    chatId !== null && chats.isKnownToHost(chatId) ? chatId : null,
  );
  const { roots: all, workFolder } = useFileRoots();
  const roots = useMemo(() => {
    const given = all.filter(({ kind }) => kind === 'folder');
    return [...given, ...all.filter(({ kind }) => kind === 'work')];
  }, [all]);
  return { chatId, hostChatId, roots, workFolder };
}
