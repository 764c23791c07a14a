import { isReadOnly } from '../../../src/application/files/workspace-paths.ts';
import type { FileTreeEntry } from '../../../src/application/workspace/file-tree.ts';
import {
  isRemoteWorkspacePath,
  readablePath,
} from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { copyText } from '../../kit/copy-text.ts';
import { type RowAction, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';

interface EntryMenuOptions {
  readonly onRename: (row: FileTreeEntry) => void;
  readonly onDelete: (row: FileTreeEntry) => void;
}

/** What can be done with a file or folder of the tree. */
export function useEntryMenu({ onRename, onDelete }: EntryMenuOptions) {
  const t = useT();
  const { capabilities, fileActions, store, toasts } = useApp();

  return useRowMenu<FileTreeEntry>(t('files.entryMenu'), row => {
    const { path, entry } = row;
    const isFile = entry.kind === 'file';
    const copyFile: RowAction = {
      id: 'copy-file',
      icon: 'file',
      label: t('files.copyFile'),
      run: async () => {
        const copied = await fileActions.copyFile(path);
        if (copied) toasts.toastKey('files.fileCopied', 'info', { name: entry.name });
      },
    };
    const canCopyFile = isFile && capabilities.nativeApps && !isRemoteWorkspacePath(path);
    const changes: readonly RowAction[] = [
      {
        id: 'rename',
        icon: 'pencil',
        label: t('common.rename'),
        hint: 'F2',
        separatorBefore: true,
        run: () => onRename(row),
      },
      {
        id: 'delete',
        icon: 'trash',
        label: t('common.delete'),
        hint: 'Del',
        danger: true,
        separatorBefore: true,
        run: () => onDelete(row),
      },
    ];
    return [
      {
        id: 'copy-path',
        icon: 'copy',
        label: t('files.copyPath'),
        run: async () => {
          if (await copyText(readablePath(path))) toasts.toastKey('files.pathCopied');
        },
      },
      ...(canCopyFile ? [copyFile] : []),
      ...(isFile
        ? [
            {
              id: 'add',
              icon: 'paperclip',
              label: t('files.addToContext'),
              run: () => void fileActions.addToContext(path),
            } as const,
          ]
        : []),
      ...(isReadOnly(path, store.get().chats) ? [] : changes),
    ];
  });
}
