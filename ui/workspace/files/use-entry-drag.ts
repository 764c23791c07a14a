/** Moves entries of the tree by dragging them. What comes from outside the tree is not taken. */
import { type DragEvent, useEffect, useRef, useState } from 'react';
import { canMoveInto, isReadOnly } from '../../../src/application/files/workspace-paths.ts';
import type {
  FileTree,
  FileTreeEntry,
  FileTreeRow,
} from '../../../src/application/workspace/file-tree.ts';
import { useApp } from '../../app/app-context.tsx';
import { TREE_ENTRY_MIME, TREE_FILE_MIME } from '../../files/tree-drag.ts';

/** A closed folder opens once the pointer has stayed over it for so long. */
const OPEN_AFTER_MS = 700;

interface Target {
  readonly key: string;
  readonly path: string;
}

export function useEntryDrag(tree: FileTree, move: (path: string, folder: string) => void) {
  const { store } = useApp();
  const dragged = useRef<string>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [target, setTarget] = useState<Target | null>(null);

  useEffect(() => () => clearTimeout(waiting.current), []);

  const aimAt = (next: Target | null) => {
    if (next?.key === target?.key) return;
    clearTimeout(waiting.current);
    setTarget(next);
    if (next) waiting.current = setTimeout(() => tree.open(next.key), OPEN_AFTER_MS);
  };

  /** The innermost folder under the pointer, if the dragged entry may move there. */
  const targetOf = (event: DragEvent): Target | null => {
    const row = event.target instanceof Element && event.target.closest<HTMLElement>('.tree-row');
    const folder = row ? folderAround(tree.rows(), Number(row.dataset.treeIndex)) : undefined;
    const path = dragged.current;
    return folder && path !== null && canMoveInto(path, folder.path) ? folder : null;
  };

  return {
    target: target?.key,
    start(event: DragEvent, { path, entry }: FileTreeEntry) {
      // It can still be dropped into a message.
      dragged.current = isReadOnly(path, store.get().chats) ? null : path;
      const { dataTransfer } = event;
      dataTransfer.setData(TREE_ENTRY_MIME, path);
      if (entry.kind === 'file') dataTransfer.setData(TREE_FILE_MIME, path);
      dataTransfer.effectAllowed = entry.kind === 'file' ? 'copyMove' : 'move';
    },
    end() {
      dragged.current = null;
      aimAt(null);
    },
    /** For the element around the tree. */
    area: {
      onDragOver(event: DragEvent) {
        if (dragged.current === null) return;
        event.preventDefault();
        const next = targetOf(event);
        event.dataTransfer.dropEffect = next ? 'move' : 'none';
        aimAt(next);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) aimAt(null);
      },
      onDrop(event: DragEvent) {
        const path = dragged.current;
        const folder = targetOf(event);
        aimAt(null);
        if (path === null || event.dataTransfer.getData(TREE_ENTRY_MIME) !== path || !folder)
          return;
        event.preventDefault();
        move(path, folder.path);
      },
    },
  };
}

function folderAround(rows: readonly FileTreeRow[], index: number): FileTreeRow | undefined {
  const row = rows[index];
  if (!row || row.kind === 'root' || (row.kind === 'entry' && row.entry.kind === 'dir')) return row;
  return rows.slice(0, index).findLast(({ level }) => level < row.level);
}
