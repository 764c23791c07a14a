import type { ChangesMode } from '../../../src/application/workspace/changes/changes-snapshot.ts';
import type { KnownChanges } from '../../../src/application/workspace/changes/git-action-sets.ts';
import type { FileChange } from '../../../src/domain/git/repository-changes.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ChangeTreeView } from './change-tree.tsx';

interface ChangedRepositoryProps {
  readonly mode: ChangesMode;
  readonly repository: KnownChanges;
  readonly selected: string | null;
  readonly onSelect: (change: FileChange) => void;
}

export function ChangedRepository({
  mode,
  repository: { root, changes },
  selected,
  onSelect,
}: ChangedRepositoryProps) {
  const t = useT();
  return (
    <section className="changed-repository" aria-label={root.label}>
      <h3 title={mode === 'git' ? changes.root : root.path}>
        {mode === 'task' ? (
          <>
            <Icon name={root.kind === 'work' ? 'box' : 'folder'} size={14} />
            <span className="changed-repository-name">{root.label}</span>
          </>
        ) : (
          <>
            <Icon name="gitBranch" size={14} />
            <span className="changed-repository-branch">{changes.branch ?? 'HEAD'}</span>
            <Icon name="arrowRight" size={12} />
            <span className="changed-repository-name">
              {t('changes.worktree')} {root.label}
            </span>
          </>
        )}
      </h3>
      {changes.changes.length === 0 ? (
        <p className="changes-note">{t('changes.clean')}</p>
      ) : (
        <ChangeTreeView
          label={root.label}
          changes={changes.changes}
          selected={selected}
          onSelect={onSelect}
        />
      )}
      {changes.truncated && <p className="changes-note">{t('changes.truncated')}</p>}
    </section>
  );
}
