import { useEffect, useState } from 'react';
import type { CommitRequest, GitChangesRequest } from '../../../src/application/app/ui-state.ts';
import type { ChangesSnapshot } from '../../../src/application/workspace/changes/changes-snapshot.ts';
import { useApp, useStore } from '../../app/app-context.tsx';

interface RequestHandlers {
  readonly onCommit: (request: CommitRequest, snapshot: ChangesSnapshot) => void;
  readonly onShow: (request: GitChangesRequest, snapshot: ChangesSnapshot) => void;
}

interface Waiting {
  readonly commit: CommitRequest | null;
  readonly show: GitChangesRequest | null;
  /** What was known when it was asked for. */
  readonly known: ChangesSnapshot | null;
}

/**
 * Takes what other screens ask of the pane, and does it with a list that is read after that: the agent
 * has just changed something. Answers whether such a list is waited for.
 */
export function useChangesRequests(
  chatId: string | null,
  snapshot: ChangesSnapshot | null,
  showGit: () => void,
  { onCommit, onShow }: RequestHandlers,
): boolean {
  const app = useApp();
  const commit = useStore(({ ui }) => ofChat(ui.commitRequest, chatId));
  const show = useStore(({ ui }) => ofChat(ui.gitChangesRequest, chatId));
  const [waiting, setWaiting] = useState<Waiting | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request is a reason to act
  useEffect(() => {
    if (!commit && !show) return;
    showGit();
    setWaiting({ commit, show, known: snapshot });
    app.patchUi({ commitRequest: null, gitChangesRequest: null });
  }, [commit, show]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new list is a reason to act
  useEffect(() => {
    if (!waiting || !snapshot || snapshot === waiting.known) return;
    setWaiting(null);
    if (waiting.commit) onCommit(waiting.commit, snapshot);
    if (waiting.show) onShow(waiting.show, snapshot);
  }, [waiting, snapshot]);

  return waiting !== null;
}

function ofChat<Request extends { readonly chatId: string }>(
  request: Request | null,
  chatId: string | null,
): Request | null {
  return request?.chatId === chatId ? request : null;
}
