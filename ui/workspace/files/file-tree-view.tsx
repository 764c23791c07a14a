import {
  type HTMLAttributes,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { isReadOnly } from '../../../src/application/files/workspace-paths.ts';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { ChangeIndex } from '../../../src/application/workspace/changes/change-index.ts';
import { changeKey } from '../../../src/application/workspace/changes/change-index.ts';
import type {
  FileTree,
  FileTreeEntry,
  FileTreeRow,
} from '../../../src/application/workspace/file-tree.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { type TreeFocus, TreeList } from '../../kit/tree/tree-list.tsx';
import { DeleteDialog } from './delete-dialog.tsx';
import { EntryRow, RootRow } from './file-tree-row.tsx';
import { RenameField } from './rename-field.tsx';
import { useEntryChanges } from './use-entry-changes.tsx';
import { useEntryDrag } from './use-entry-drag.ts';
import { useEntryMenu } from './use-entry-menu.tsx';

interface FileTreeViewProps {
  readonly tree: FileTree;
  /** The file that is shown beside the tree. */
  readonly selected: string | null;
  readonly changes: ChangeIndex;
  /** Tells whether the agent has made or changed the file in this chat. */
  readonly isAgents: (path: string) => boolean;
  readonly onOpen: (path: string) => void;
  /** Files were renamed, moved or deleted, or that was tried. */
  readonly onChanged: () => void;
}

export function FileTreeView({
  tree,
  selected,
  changes,
  isAgents,
  onOpen,
  onChanged,
}: FileTreeViewProps) {
  const t = useT();
  const { store, capabilities } = useApp();
  const { executionPlatform } = capabilities;
  const rows = useSyncExternalStore(tree.subscribe, tree.rows);
  const focus = useRef<TreeFocus>(null);
  const [renamed, setRenamed] = useState<string>();
  const [deleted, setDeleted] = useState<FileTreeEntry | null>(null);
  const entryChanges = useEntryChanges(tree, onChanged);
  const drag = useEntryDrag(tree, entryChanges.move);
  const menu = useEntryMenu({ onRename: row => setRenamed(row.key), onDelete: setDeleted });

  const finishRename = (row: FileTreeEntry, name: string | null, restoreFocus: boolean) => {
    setRenamed(undefined);
    if (restoreFocus) focus.current?.focusRow(row.key);
    if (name === null || name === row.entry.name) return;
    entryChanges.rename(row.path, name, path => {
      if (restoreFocus) focus.current?.focusRow(row.key.slice(0, -row.path.length) + path);
    });
  };
  const actions = useRef({ finishRename, drag, menu });
  useLayoutEffect(() => {
    actions.current = { finishRename, drag, menu };
  });

  const renderRow = useCallback(
    (row: FileTreeRow) => {
      if (row.kind === 'root') return <RootRow row={row} />;
      if (row.kind === 'note') {
        if (row.note === 'loading') return <LoadingBox className="tree-loading" />;
        if (row.note === 'more') return row.text;
        if (row.note === 'empty') return t('files.emptyFolder');
        return (
          <>
            {t('files.unreadable')}
            <Button variant="text" size="sm" onClick={() => tree.retry(row.path)}>
              {t('common.retry')}
            </Button>
          </>
        );
      }
      if (row.key === renamed) {
        return (
          <RenameField
            entry={row.entry}
            onDone={(name, restore) => actions.current.finishRename(row, name, restore)}
          />
        );
      }
      const key = changeKey(row.path, executionPlatform);
      return (
        <EntryRow
          row={row}
          status={changes.files.get(key)}
          isDirty={changes.dirs.has(key)}
          isAgents={isAgents(row.path)}
        />
      );
    },
    [t, tree, renamed, changes, isAgents, executionPlatform],
  );

  const { target } = drag;
  const rowProps = useCallback(
    (row: FileTreeRow): HTMLAttributes<HTMLDivElement> => {
      const className = classNames(row.key === target && 'is-drop-target');
      if (row.kind !== 'entry') return { className, title: row.path };
      const size = row.entry.kind === 'file' ? ` · ${formatBytes(row.entry.size, t.language)}` : '';
      return {
        className,
        title: `${readablePath(row.path)}${size}`,
        draggable: row.key !== renamed,
        onDragStart: event => actions.current.drag.start(event, row),
        onDragEnd: () => actions.current.drag.end(),
        onContextMenu: event => actions.current.menu.open(row, event, event.button === 2),
        onKeyDown: event => {
          if (event.target !== event.currentTarget) return;
          if (isReadOnly(row.path, store.get().chats)) return;
          if (event.key === 'F2') setRenamed(row.key);
          else if (event.key === 'Delete') setDeleted(row);
          else return;
          event.preventDefault();
        },
      };
    },
    [t, store, renamed, target],
  );

  const onPress = useCallback(
    (row: FileTreeRow) => {
      if (row.kind === 'entry' && row.entry.kind === 'file') onOpen(row.path);
      else tree.toggle(row.key);
    },
    [tree, onOpen],
  );
  const selectedKey = useMemo(
    () => rows.find(row => row.kind === 'entry' && row.path === selected)?.key,
    [rows, selected],
  );

  return (
    <div className="file-tree" {...drag.area}>
      <TreeList
        ref={focus}
        label={t('workspace.files')}
        rows={rows}
        selected={selectedKey}
        renderRow={renderRow}
        rowProps={rowProps}
        onPress={onPress}
      />
      {menu.element}
      {entryChanges.element}
      {deleted && (
        <DeleteDialog row={deleted} changes={entryChanges} onClose={() => setDeleted(null)} />
      )}
    </div>
  );
}
