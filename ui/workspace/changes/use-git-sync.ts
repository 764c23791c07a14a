import { useEffect, useRef, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { TextKey, Translator } from '../../../src/application/texts/translator.ts';
import type { GitActionSets } from '../../../src/application/workspace/changes/git-action-sets.ts';
import type {
  ReviewResult,
  RootOutcome,
} from '../../../src/application/workspace/changes/workspace-git.ts';
import type { PullResult, PushResult } from '../../../src/domain/git/repository-changes.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';

type SyncAction = 'review' | 'push' | 'pull';

export interface GitSync {
  readonly running: ReadonlySet<SyncAction>;
  review(): Promise<void>;
  push(): Promise<void>;
  pull(): Promise<void>;
}

interface GitSyncOptions {
  readonly sets: GitActionSets;
  readonly chatId: string | null;
  /** Another text tells that the user looks at something else. */
  readonly scope: string;
  /** Called when the repositories may have changed. */
  readonly onSynced: () => void;
}

const REVIEW_TOASTS: { readonly [Result in ReviewResult]?: [TextKey, 'info' | 'error'] } = {
  empty: ['git.reviewEmpty', 'error'],
  sent: ['git.reviewSent', 'info'],
  drafted: ['git.reviewDraft', 'info'],
  'draft-busy': ['git.reviewDraftBusy', 'error'],
};

/** Review, push and pull over all repositories of the task, each once at a time. */
export function useGitSync({ sets, chatId, scope, onSynced }: GitSyncOptions): GitSync {
  const t = useT();
  const { workspaceGit, toasts } = useApp();
  const [running, setRunning] = useState<ReadonlySet<SyncAction>>(() => new Set());
  const latestScope = useRef(scope);
  useEffect(() => {
    latestScope.current = scope;
  });

  const during = async (action: SyncAction, act: () => Promise<void>) => {
    const conflicts = action === 'review' ? ['review' as const] : (['push', 'pull'] as const);
    if (conflicts.some(one => running.has(one))) return;
    setRunning(actions => new Set(actions).add(action));
    try {
      await act();
    } finally {
      setRunning(actions => new Set([...actions].filter(one => one !== action)));
    }
  };

  const tell = <Result>(
    outcomes: readonly RootOutcome<Result>[],
    success: (result: Result) => string,
    failure: TextKey,
  ) => {
    const texts = outcomes.map(outcome => {
      const text = outcome.ok
        ? success(outcome.result)
        : `${t(failure)}: ${errorMessageText(t, outcome.error)}`;
      return outcomes.length > 1 ? `${outcome.root.label}: ${text}` : text;
    });
    const failed = outcomes.some(({ ok }) => !ok);
    if (texts.length > 0) toasts.toast(texts.join(' · '), failed ? 'error' : 'info');
    onSynced();
  };

  return {
    running,
    review: () =>
      during('review', async () => {
        const result = await workspaceGit.review(
          sets.changed,
          chatId,
          () => latestScope.current === scope,
          ({ folder, count, diff }) => t('git.reviewPrompt', { folder, count, diff }),
        );
        const toast = REVIEW_TOASTS[result];
        if (toast) toasts.toastKey(...toast);
      }),
    push: () =>
      during('push', async () =>
        tell(
          await workspaceGit.pushAll(sets.push.map(({ root }) => root)),
          result => pushedText(t, result),
          'git.pushFailed',
        ),
      ),
    pull: () =>
      during('pull', async () =>
        tell(
          await workspaceGit.pullAll(sets.pull.map(({ root }) => root)),
          result => pulledText(t, result),
          'git.pullFailed',
        ),
      ),
  };
}

function pushedText(t: Translator, { branch, remote, upToDate }: PushResult): string {
  return t(upToDate ? 'git.pushedNothing' : 'git.pushedTo', { branch, remote });
}

function pulledText(t: Translator, { branch, remote, upToDate, commits }: PullResult): string {
  if (upToDate) return t('git.pulledNothing', { branch, remote });
  return commits
    ? t('git.pulled', { branch, count: commits })
    : t('git.pulledSome', { branch, remote });
}
