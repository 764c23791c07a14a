/** Folders of a task under one heading, each with its access. */
import { parentFolder } from '../../src/application/files/workspace-paths.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { StatusIcon } from '../kit/status-marks.tsx';
import { FolderAccessToggle } from './folder-access-toggle.tsx';
import './folder-group.css';

interface FolderGroupProps {
  readonly title: string;
  readonly folders: readonly TaskFolder[];
  /** Absent for the folders of a server's task, which works with copies of them. */
  readonly onChange?: ((folder: TaskFolder) => void) | undefined;
  /** Absent for the folders of a project, which are removed there. */
  readonly onRemove?: (path: string) => void;
}

export function FolderGroup({ title, folders, onChange, onRemove }: FolderGroupProps) {
  const t = useT();
  if (folders.length === 0) return null;
  return (
    <section className="task-popover-section" aria-label={title}>
      <h2 className="task-popover-title">{title}</h2>
      {folders.map(({ path, mode }) => (
        <div key={path} className="folder-group-row">
          <Icon name="folder" />
          <div className="folder-group-names" title={path}>
            <span className="task-popover-name">{lastSegment(path) || path}</span>
            <span className="task-popover-name folder-group-parent">
              <bdi dir="ltr">{parentFolder(path)}</bdi>
            </span>
          </div>
          {onChange ? (
            <FolderAccessToggle
              name={lastSegment(path) || path}
              mode={mode}
              onChange={other => onChange({ path, mode: other })}
            />
          ) : (
            <StatusIcon icon="copy" tone="neutral" size={14} label={t('project.home.copyInput')} />
          )}
          {onRemove ? (
            <IconButton
              icon="x"
              size="xs"
              label={t('folders.remove')}
              onClick={() => onRemove(path)}
            />
          ) : (
            <StatusIcon
              icon="lock"
              tone="neutral"
              size={14}
              label={t('folders.projectTag')}
              className="folder-group-lock"
            />
          )}
        </div>
      ))}
      {!onRemove && <p className="task-popover-hint">{t('folders.projectHint')}</p>}
    </section>
  );
}
