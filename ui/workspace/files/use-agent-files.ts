import { useMemo, useState } from 'react';
import { changedFilesOf } from '../../../src/application/chats/chat-feed.ts';
import { pathKeyFor } from '../../../src/application/files/workspace-paths.ts';
import { useCapabilities, useStore } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';

export interface AgentFiles {
  /** Another text means that the agent has made or changed files since. */
  readonly ids: string;
  readonly has: (path: string) => boolean;
}

const NONE: AgentFiles = { ids: '', has: () => false };

/** What the agent has made or changed in the chat. While the pane isn't shown it stays as it was. */
export function useAgentFiles(active: boolean): AgentFiles {
  const { executionPlatform } = useCapabilities();
  const { chat } = useActiveTaskPlace();
  const id = chat?.id;
  const revertedFrom = chat?.revertedFrom;
  const messages = useStore(state => (active && id ? state.messages[id] : undefined));
  const files = useMemo(
    () => messages && changedFilesOf(messages, revertedFrom),
    [messages, revertedFrom],
  );
  const [held, hold] = useState(NONE);
  const ids = files?.map(file => file.id).join(' ') ?? held.ids;
  if (files && ids !== held.ids) {
    const keyOf = pathKeyFor(executionPlatform);
    const keys = new Set(files.map(({ path }) => keyOf(path)));
    hold({ ids, has: path => keys.has(keyOf(path)) });
  }
  return held;
}
