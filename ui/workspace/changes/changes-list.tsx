/** The changed files of one way to compare, and the difference of the chosen one beside them. */
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type {
  ChangesMode,
  ChangesSnapshot,
} from '../../../src/application/workspace/changes/changes-snapshot.ts';
import { isKnown } from '../../../src/application/workspace/changes/git-action-sets.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import type { FileChange } from '../../../src/domain/git/repository-changes.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { FilesSplit } from '../files/files-split.tsx';
import { ChangedRepository } from './changed-repository.tsx';
import { DiffView } from './diff-view.tsx';
import type { TaskRoots } from './use-task-roots.ts';
import './changes-list.css';

export interface ChosenChange {
  /** The path of its root. */
  readonly root: string;
  readonly change: FileChange;
}

interface ChangesListProps {
  readonly mode: ChangesMode;
  readonly task: TaskRoots;
  readonly snapshot: ChangesSnapshot | null;
  readonly active: boolean;
  readonly chosen: ChosenChange | null;
  readonly onChoose: (chosen: ChosenChange | null) => void;
  readonly onRefresh: () => void;
}

export function ChangesList({
  mode,
  task: { roots, workFolder, hostChatId },
  snapshot,
  active,
  chosen,
  onChoose,
  onRefresh,
}: ChangesListProps) {
  const t = useT();
  const { ports } = useApp();
  const failure = (error: unknown, retry: () => void) => (
    <PaneEmpty icon="gitBranch" title={t('changes.loadFailed')} hint={errorMessageText(t, error)}>
      <Button size="sm" onClick={() => retry()}>
        {t('common.retry')}
      </Button>
    </PaneEmpty>
  );

  if (roots.length === 0) {
    if (workFolder.loading) return null;
    if (workFolder.error !== null) return failure(workFolder.error, workFolder.reload);
    return (
      <PaneEmpty
        icon="gitBranch"
        title={t('changes.noFolders')}
        hint={t('workspace.noFoldersHint')}
      />
    );
  }
  if (!snapshot) return active && <LoadingBox className="pane-empty" />;

  const shown = snapshot.repos.filter(isKnown);
  const failed = snapshot.repos.flatMap(({ root, failed }) =>
    failed ? [{ root, error: failed.error }] : [],
  );
  if (shown.length === 0) {
    const error = snapshot.error ?? failed[0]?.error ?? null;
    if (error !== null) return failure(error, onRefresh);
    return mode === 'task' ? (
      <PaneEmpty icon="layers" title={t('changes.task.none')} hint={t('changes.task.noneHint')} />
    ) : (
      <PaneEmpty icon="gitBranch" title={t('changes.noRepo')} hint={t('changes.noRepoHint')} />
    );
  }

  const repo = shown.find(({ root }) => root.path === chosen?.root);
  // The counts in its head follow the list.
  const change =
    chosen &&
    (repo?.changes.changes.find(({ path }) => path === chosen.change.path) ?? chosen.change);
  return (
    <FilesSplit
      selected={chosen !== null}
      side={
        <div className="changes-side">
          <div className="changes-side-bar">
            <span>
              {t('changes.files', {
                count: shown.reduce((sum, { changes }) => sum + changes.changes.length, 0),
              })}
            </span>
            <IconButton icon="refresh" size="xs" label={t('common.refresh')} onClick={onRefresh} />
          </div>
          <div className="changes-side-list">
            {failed.map(({ root, error }) => (
              <RetryCallout
                key={root.path}
                title={`${t('changes.loadFailed')}: ${root.label}`}
                retry={onRefresh}
              >
                {errorMessageText(t, error)}
              </RetryCallout>
            ))}
            {shown.map(one => (
              <ChangedRepository
                key={one.root.path}
                mode={mode}
                repository={one}
                selected={one.root.path === chosen?.root ? chosen.change.path : null}
                onSelect={selected => onChoose({ root: one.root.path, change: selected })}
              />
            ))}
            {snapshot.unrecorded?.map(({ folder }) => (
              <p key={folder} className="changes-note" title={folder}>
                {t('changes.task.unrecorded', { folder: lastSegment(folder) })}
              </p>
            ))}
          </div>
        </div>
      }
      main={covering =>
        chosen && change ? (
          <DiffView
            key={`${chosen.root}\n${change.path}`}
            change={change}
            version={snapshot.version}
            active={active}
            onBack={covering ? () => onChoose(null) : undefined}
            load={() =>
              mode === 'task' && hostChatId !== null
                ? ports.workspace.taskDiff(hostChatId, chosen.root, change.path)
                : ports.workspace.diff(chosen.root, change.path)
            }
          />
        ) : (
          <PaneEmpty
            icon="gitBranch"
            title={t('changes.pickTitle')}
            hint={t(mode === 'task' ? 'changes.task.pickHint' : 'changes.pickHint')}
          />
        )
      }
    />
  );
}
