/** The unsaved edits of the computer on the screen, as its views see them. */
import { useCallback, useRef, useSyncExternalStore } from 'react';
import type {
  FileDraft,
  FileDraftStore,
} from '../../../src/application/workspace/file-draft-store.ts';
import { useCapabilities, useHomeApp } from '../../app/app-context.tsx';

export function useFileDraftStore(): FileDraftStore {
  const { controlled } = useCapabilities();
  return useHomeApp().fileDraftStoreFor(controlled?.deviceId);
}

export function useFileDraft(path: string): FileDraft | undefined {
  const store = useFileDraftStore();
  return useSyncExternalStore(store.subscribe, () => store.get(path));
}

export function useHasFileDraft(path: string): boolean {
  const store = useFileDraftStore();
  return useSyncExternalStore(store.subscribe, () => store.has(path));
}

/** Another number means that the file may have been written from this window since. */
export function useFileSaves(path: string): number {
  const store = useFileDraftStore();
  return useSyncExternalStore(store.subscribe, () => store.savesOf(path));
}

/** Those of the paths that have unsaved edits: the same list as long as they are the same ones. */
export function useDraftedPaths(paths: readonly string[]): readonly string[] {
  const store = useFileDraftStore();
  const last = useRef<readonly string[]>([]);
  const read = useCallback(() => {
    const drafted = paths.filter(path => store.has(path));
    const isSame =
      drafted.length === last.current.length &&
      drafted.every((path, index) => path === last.current[index]);
    if (!isSame) last.current = drafted;
    return last.current;
  }, [store, paths]);
  return useSyncExternalStore(store.subscribe, read);
}
