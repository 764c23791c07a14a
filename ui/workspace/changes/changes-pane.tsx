/** What has changed in the folders of the task on the screen, and what the user does about it. */
import { useState } from 'react';
import type { ChangesMode } from '../../../src/application/workspace/changes/changes-snapshot.ts';
import {
  gitActionSets,
  type KnownChanges,
} from '../../../src/application/workspace/changes/git-action-sets.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { ChangesList, type ChosenChange } from './changes-list.tsx';
import { ChangesModes } from './changes-modes.tsx';
import { CommitDialog } from './commit-dialog.tsx';
import { GitActions } from './git-actions.tsx';
import { useChanges, useChangesAutoRefresh } from './use-changes.ts';
import { useChangesRequests } from './use-changes-requests.ts';
import { useGitSync } from './use-git-sync.ts';
import { useTaskRoots } from './use-task-roots.ts';
import './changes-pane.css';

type Chosen = Readonly<Record<ChangesMode, ChosenChange | null>>;

interface CommitAsked {
  readonly repos: readonly KnownChanges[];
  readonly message: string;
}

const NOTHING_CHOSEN: Chosen = { git: null, task: null };

export default function ChangesPane({ active }: { readonly active: boolean }) {
  const { toasts, capabilities } = useApp();
  const task = useTaskRoots();
  const { chatId, hostChatId, roots } = task;
  const key = JSON.stringify([chatId, hostChatId, roots]);
  const { git, task: taskChanges, reader } = useChanges(task, key, active);
  const [wantedMode, setMode] = useState<ChangesMode>('git');
  const mode = chatId === null ? 'git' : wantedMode;
  const [chosen, setChosen] = useState(NOTHING_CHOSEN);
  const [commitAsked, setCommitAsked] = useState<CommitAsked | null>(null);
  const choose = (of: ChangesMode, change: ChosenChange | null) =>
    setChosen(last => ({ ...last, [of]: change }));

  const platform = capabilities.executionPlatform;
  const chats = useStore(state => state.chats);
  const needsFresh = useChangesRequests(chatId, git, () => setMode('git'), {
    onCommit({ message }, { repos }) {
      const { committable } = gitActionSets(repos, platform, chats);
      if (committable.length > 0) setCommitAsked({ repos: committable, message });
      else toasts.toastKey('git.nothingToCommit');
    },
    onShow({ file }, { repos }) {
      const repo = repos.find(({ root }) => root.path === file?.folder);
      const change = repo?.changes?.changes.find(({ path }) => path === file?.path);
      if (repo && change) choose('git', { root: repo.root.path, change });
    },
  });
  useChangesAutoRefresh(reader, {
    chatId,
    mode,
    // Another folder to come would begin the list anew.
    enabled: active && roots.length > 0 && !task.workFolder.loading,
    needsFresh,
  });
  const sets = gitActionSets(git?.repos ?? [], platform, chats);
  const refreshGit = () => void reader.refresh('git');
  const sync = useGitSync({ sets, chatId, scope: `${key} ${mode}`, onSynced: refreshGit });

  return (
    <div className="changes-pane">
      {(chatId !== null || git) && (
        <div className="changes-bar">
          {chatId !== null && <ChangesModes mode={mode} onChange={setMode} />}
          {mode === 'git' && git && (
            <GitActions
              sets={sets}
              sync={sync}
              onCommit={() => setCommitAsked({ repos: sets.committable, message: '' })}
            />
          )}
        </div>
      )}
      {(['git', 'task'] as const).map(of => {
        const snapshot = of === 'git' ? git : taskChanges;
        // What was seen once keeps its place while the other one is shown.
        if (of !== mode && !snapshot) return null;
        return (
          <div key={of} className="changes-mode" hidden={of !== mode}>
            <ChangesList
              mode={of}
              task={task}
              snapshot={snapshot}
              active={active && of === mode}
              chosen={chosen[of]}
              onChoose={change => choose(of, change)}
              onRefresh={() => void reader.refresh(of)}
            />
          </div>
        );
      })}
      {commitAsked && (
        <CommitDialog
          {...commitAsked}
          onClose={() => {
            setCommitAsked(null);
            refreshGit();
          }}
          onDone={summaries => {
            setCommitAsked(null);
            refreshGit();
            if (summaries.length > 0)
              toasts.toastKey('git.committed', 'info', { summary: summaries.join(', ') });
          }}
        />
      )}
    </div>
  );
}
