import { useMemo } from 'react';
import { folderName } from '../../../src/application/projects/derive-projects.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';

/** The chat's own folder, which exists once the chat does, and those that the user gave the task. */
export function useFileRoots() {
  const t = useT();
  const { chats, ports } = useApp();
  const { chat, settings } = useActiveTaskPlace();
  const chatId = useStore(() => (chat && chats.isKnownToHost(chat.id) ? chat.id : null));
  const workFolder = useResource(
    chatId === null ? null : () => ports.files.workFolderPath(chatId),
    [ports, chatId],
  );
  const work = workFolder.value;
  const label = t('workspace.workFolder');
  const { folders } = settings;
  const roots = useMemo(
    (): readonly PaneRoot[] => [
      ...(work === null ? [] : [{ path: work, label, kind: 'work' } as const]),
      ...folders.map(({ path }) => ({ path, label: folderName(path), kind: 'folder' }) as const),
    ],
    [work, folders, label],
  );
  return { roots, workFolder };
}
