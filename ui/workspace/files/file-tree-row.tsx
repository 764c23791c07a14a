import { GIT_STATUS_LETTER } from '../../../src/application/workspace/changes/change-index.ts';
import type { FileTreeEntry, FileTreeRoot } from '../../../src/application/workspace/file-tree.ts';
import type { ChangeStatus } from '../../../src/domain/git/repository-changes.ts';
import { isRemoteWorkspacePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { useHasFileDraft } from '../drafts/use-file-drafts.ts';
import { UnsavedMark } from './unsaved-mark.tsx';
import './file-tree-row.css';

export function RootRow({ row: { root, open } }: { readonly row: FileTreeRoot }) {
  const t = useT();
  const { capabilities } = useApp();
  const opensInSystem = capabilities.nativeApps && !isRemoteWorkspacePath(root.path);
  return (
    <>
      <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} className="tree-chevron" />
      <Icon name={root.kind === 'work' ? 'box' : 'folder'} className="tree-folder" />
      <span className="tree-name is-root">{root.label}</span>
      {opensInSystem && <OpenFolderButton row={root} label={t('workspace.openWorkFolder')} />}
    </>
  );
}

function OpenFolderButton({
  row: { path, kind },
  label,
}: {
  readonly row: FileTreeRoot['root'];
  readonly label: string;
}) {
  const { ports, store, toasts } = useApp();
  const open = async () => {
    const chatId = store.get().activeChatId;
    const opening =
      kind === 'work' && chatId !== null
        ? ports.files.openWorkFolder(chatId)
        : ports.files.open(path);
    if (!(await opening.catch(() => false))) toasts.toastKey('files.unavailable', 'error');
  };
  return (
    <IconButton
      icon="externalLink"
      size="xs"
      label={label}
      className="tree-action"
      onClick={event => {
        event.stopPropagation();
        void open();
      }}
    />
  );
}

interface EntryRowProps {
  readonly row: FileTreeEntry;
  readonly status: ChangeStatus | undefined;
  /** A folder in which git knows of changes. */
  readonly isDirty: boolean;
  /** The agent has made or changed the file in this chat. */
  readonly isAgents: boolean;
}

export function EntryRow({ row: { path, entry, open }, status, isDirty, isAgents }: EntryRowProps) {
  const t = useT();
  const isUnsaved = useHasFileDraft(path);
  if (entry.kind === 'dir') {
    return (
      <>
        <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} className="tree-chevron" />
        <Icon name={open ? 'folderOpen' : 'folder'} className="tree-folder" />
        <span className="tree-name">{entry.name}</span>
        {isDirty && (
          <span
            className="tree-dirty"
            role="img"
            aria-label={t('files.git.dirty')}
            title={t('files.git.dirty')}
          />
        )}
      </>
    );
  }
  return (
    <>
      <span className="tree-chevron" />
      <FileIcon name={entry.name} />
      <span className="tree-name" data-status={status}>
        {entry.name}
      </span>
      {isUnsaved && <UnsavedMark />}
      {isAgents && (
        <span
          className="tree-agents"
          role="img"
          aria-label={t('workspace.changed')}
          title={t('workspace.changed')}
        >
          <Icon name="sparkles" size={12} />
        </span>
      )}
      {status && (
        <abbr className="tree-status" data-status={status} title={t(`files.git.${status}`)}>
          {GIT_STATUS_LETTER[status]}
        </abbr>
      )}
    </>
  );
}
