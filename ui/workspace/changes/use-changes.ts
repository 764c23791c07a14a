import { useEffect, useState, useSyncExternalStore } from 'react';
import { ChangesReader } from '../../../src/application/workspace/changes/changes-reader.ts';
import {
  type ChangesMode,
  type ChangesSnapshot,
  readGitChanges,
  readTaskChanges,
} from '../../../src/application/workspace/changes/changes-snapshot.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { useApp } from '../../app/app-context.tsx';

export interface ChangesOf {
  readonly chatId: string | null;
  /** Null while the host doesn't know the chat. */
  readonly hostChatId: string | null;
  readonly roots: readonly PaneRoot[];
}

export interface Changes {
  readonly git: ChangesSnapshot | null;
  readonly task: ChangesSnapshot | null;
  readonly reader: ChangesReader;
}

/** What has changed in the folders of a task. Another task or another folder begins anew. */
export function useChanges(task: ChangesOf, key: string, active: boolean): Changes {
  const { ports, store } = useApp();
  const open = () => {
    const { chatId, hostChatId, roots } = task;
    return new ChangesReader(
      mode =>
        mode === 'git'
          ? readGitChanges(ports.workspace, roots)
          : readTaskChanges(ports.workspace, hostChatId, roots),
      () => (chatId === null ? undefined : store.get().messages[chatId]),
    );
  };
  const [opened, setOpened] = useState(() => ({ key, reader: open() }));
  if (opened.key !== key) setOpened({ key, reader: open() });
  const { reader } = opened;

  useEffect(() => {
    reader.setActive(active);
    return () => reader.setActive(false);
  }, [reader, active]);

  const git = useSyncExternalStore(reader.subscribe, () => reader.snapshot('git'));
  const taskChanges = useSyncExternalStore(reader.subscribe, () => reader.snapshot('task'));
  return { git, task: taskChanges, reader };
}

interface AutoRefresh {
  readonly chatId: string | null;
  readonly mode: ChangesMode;
  readonly enabled: boolean;
  /** Somebody waits for a list that is read from now on. */
  readonly needsFresh: boolean;
}

/** Follows the agent while it works; see `changesRefreshDelay` for when. */
export function useChangesAutoRefresh(
  reader: ChangesReader,
  { chatId, mode, enabled, needsFresh }: AutoRefresh,
): void {
  const { store } = useApp();
  useEffect(() => {
    if (!enabled) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const schedule = () => {
      clearTimeout(timer);
      const delay = reader.refreshDelay(mode, needsFresh);
      if (delay !== null) timer = setTimeout(() => void reader.refresh(mode), delay);
    };
    schedule();
    const unsubscribe = store.select(
      state => (chatId === null ? undefined : state.messages[chatId]),
      schedule,
    );
    return () => {
      unsubscribe();
      clearTimeout(timer);
    };
  }, [store, reader, chatId, mode, enabled, needsFresh]);
}
