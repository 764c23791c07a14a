/** Renames, moves and deletes what the tree shows; open tabs follow, and unsaved edits are asked about. */
import type { ReactNode } from 'react';
import { isBelow } from '../../../src/application/files/file-tabs.ts';
import type { FileTree } from '../../../src/application/workspace/file-tree.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { type CapturedDrafts, useDiscardGuard } from '../drafts/use-discard-guard.tsx';
import { useFileDraftStore } from '../drafts/use-file-drafts.ts';

export interface EntryChanges {
  /** `done` is told where the entry is now; nothing is said of a change that the user gave up. */
  rename(path: string, name: string, done: (path: string) => void): void;
  move(path: string, folder: string): void;
  remove(path: string, confirmed: CapturedDrafts): Promise<void>;
  /** The unsaved edits of the entry and of all that is in it. */
  draftsIn(path: string): CapturedDrafts;
  readonly element: ReactNode;
}

/** `onChanged` is called after every attempt, whatever became of it. */
export function useEntryChanges(tree: FileTree, onChanged: () => void): EntryChanges {
  const t = useT();
  const { ports, openFiles, toasts } = useApp();
  const drafts = useFileDraftStore();
  const { guard, capture, element } = useDiscardGuard();
  const draftedIn = (path: string) =>
    drafts.paths().filter(drafted => drafted === path || isBelow(drafted, path));

  const relocate = (from: string, change: () => Promise<string>, done: (to: string) => void) =>
    guard(
      draftedIn(from),
      async clearConfirmed => {
        try {
          const to = await change();
          if (to !== from) {
            clearConfirmed();
            drafts.follow(from, to);
            openFiles.retargetFileTabs(from, to);
            tree.follow(from, to);
          }
          done(to);
        } catch (error) {
          toasts.report(error);
        } finally {
          onChanged();
        }
      },
      'mutation',
    );

  return {
    rename: (path, name, done) => relocate(path, () => ports.files.rename(path, name), done),
    move: (path, folder) =>
      relocate(
        path,
        () => ports.files.move(path, folder),
        () => {
          const names = {
            name: lastSegment(path),
            folder: lastSegment(folder) || t('workspace.workFolder'),
          };
          toasts.toastKey('files.moved', 'info', names);
        },
      ),
    async remove(path, { clearConfirmed }) {
      const name = lastSegment(path);
      try {
        const outcome = await ports.files.remove(path);
        clearConfirmed();
        openFiles.retargetFileTabs(path, null);
        toasts.toastKey(outcome === 'trash' ? 'files.trashed' : 'files.deleted', 'info', { name });
      } catch (error) {
        toasts.report(error);
      } finally {
        onChanged();
      }
    },
    draftsIn: path => capture(draftedIn(path)),
    element,
  };
}
