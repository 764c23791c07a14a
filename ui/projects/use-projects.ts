import { useMemo } from 'react';
import {
  deriveProjects,
  type ProjectEntry,
} from '../../src/application/projects/derive-projects.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useStore } from '../app/app-context.tsx';

/** The stored projects and those of the given chats; the same list until either changes. */
export function useProjects(chats: readonly ChatRecord[]): readonly ProjectEntry[] {
  const stored = useStore(state => state.settings.projects);
  const overrides = useStore(state => state.settings.chatProjects);
  return useMemo(() => deriveProjects(chats, stored, overrides), [chats, stored, overrides]);
}
