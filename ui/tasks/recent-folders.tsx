/** Folders that earlier tasks were given, one press away. */
import { lastSegment } from '../../src/domain/files/file-names.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import './recent-folders.css';

const RECENT_FOLDERS_SHOWN = 5;

interface RecentFoldersProps {
  /** What the task has already. */
  readonly taken: readonly TaskFolder[];
  readonly disabled: boolean;
  readonly onAdd: (path: string) => void;
  readonly onRemove: (path: string) => void;
}

export function RecentFolders({ taken, disabled, onAdd, onRemove }: RecentFoldersProps) {
  const t = useT();
  const offered = useStore(state => state.settings.recentFolders)
    .filter(recent => !taken.some(({ path }) => path === recent))
    .slice(0, RECENT_FOLDERS_SHOWN);
  if (offered.length === 0) return null;
  return (
    <section className="task-popover-section" aria-label={t('folders.recent')}>
      <h2 className="task-popover-title">{t('folders.recent')}</h2>
      {offered.map(path => (
        <div key={path} className="recent-folders-row">
          <button
            type="button"
            className="task-popover-row"
            title={path}
            disabled={disabled}
            onClick={() => onAdd(path)}
          >
            <Icon name="clock" />
            <span className="task-popover-name">{lastSegment(path) || path}</span>
          </button>
          <IconButton
            icon="x"
            size="xs"
            label={t('folders.removeRecent', { path })}
            onClick={() => onRemove(path)}
          />
        </div>
      ))}
    </section>
  );
}
