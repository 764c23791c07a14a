import { useLayoutEffect, useRef } from 'react';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { GitActionSets } from '../../../src/application/workspace/changes/git-action-sets.ts';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { focusablesOf, takesFocus } from '../../kit/overlays/focusables.ts';
import { Spinner } from '../../kit/spinner.tsx';
import type { GitSync } from './use-git-sync.ts';

interface GitActionsProps {
  readonly sets: GitActionSets;
  readonly sync: GitSync;
  readonly onCommit: () => void;
}

/** Review, commit, pull and push, over all repositories of the task that have a use for it. */
export function GitActions({ sets, sync, onCommit }: GitActionsProps) {
  const t = useT();
  const { running } = sync;
  const syncing = running.has('push') || running.has('pull');
  const actions = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (actions.current) leaveDeadButton(actions.current);
  });
  return (
    <div ref={actions} className="git-actions">
      <ActionButton
        icon="review"
        label={t('git.review')}
        busy={running.has('review')}
        disabled={sets.changed.length === 0}
        onClick={() => void sync.review()}
      />
      <ActionButton
        icon="gitCommit"
        label={t('git.commit')}
        disabled={sets.committable.length === 0 || syncing}
        onClick={onCommit}
      />
      <ActionButton
        icon="gitPull"
        label={t('git.pull')}
        hint={pullHint(t, sets)}
        busy={running.has('pull')}
        disabled={sets.pull.length === 0 || syncing}
        onClick={() => void sync.pull()}
      />
      <ActionButton
        icon="gitPush"
        label={t('git.push')}
        hint={pushHint(t, sets)}
        busy={running.has('push')}
        disabled={sets.push.length === 0 || syncing}
        onClick={() => void sync.push()}
      />
    </div>
  );
}

interface ActionButtonProps {
  readonly icon: IconName;
  readonly label: string;
  /** What pressing it would do now, or why it can't be pressed. */
  readonly hint?: string;
  readonly busy?: boolean;
  readonly disabled: boolean;
  readonly onClick: () => void;
}

function ActionButton({ icon, label, hint, busy = false, disabled, onClick }: ActionButtonProps) {
  return (
    <IconButton
      icon={icon}
      size="sm"
      label={label}
      title={hint ?? label}
      aria-description={hint}
      aria-busy={busy || undefined}
      disabled={disabled && !busy}
      onClick={onClick}
    >
      {busy ? <Spinner size={16} /> : undefined}
    </IconButton>
  );
}

/** With nothing left to commit or to push, the pressed button can't keep the focus: the files take it. */
function leaveDeadButton(actions: HTMLElement): void {
  const focused = document.activeElement;
  if (!focused?.matches(':disabled') || !actions.contains(focused)) return;
  const bar = actions.closest('.changes-bar');
  const stops = bar?.parentElement ? focusablesOf(bar.parentElement) : [];
  takesFocus(stops.find(stop => !bar?.contains(stop)));
}

function pushHint(t: Translator, { push, ahead }: GitActionSets): string {
  if (push.length === 0) return t('git.pushNothing');
  return ahead > 0 ? t('git.pushAhead', { count: ahead }) : t('git.pushHint');
}

function pullHint(t: Translator, { pull, branch }: GitActionSets): string {
  if (pull.length > 0) return t('git.pullHint');
  return t(branch.length > 0 ? 'git.pullServer' : 'git.pullNothing');
}
