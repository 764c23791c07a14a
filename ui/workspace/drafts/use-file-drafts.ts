/** The unsaved edits of the computer on the screen, as its views see them. */
import { useSyncExternalStore } from 'react';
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
