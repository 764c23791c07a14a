import { useSyncExternalStore } from 'react';
import type {
  FileDraft,
  FileDraftStore,
} from '../../../src/application/workspace/file-draft-store.ts';

export function useDraft(store: FileDraftStore, key: string): FileDraft | undefined {
  return useSyncExternalStore(store.subscribe, () => store.get(key));
}
