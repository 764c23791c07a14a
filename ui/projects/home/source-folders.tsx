import type { TaskFolder } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { AccessBadge } from './project-figures.tsx';

/** The folders that every task of the project gets. */
export function SourceFolders({ folders }: { readonly folders: readonly TaskFolder[] }) {
  const t = useT();
  if (folders.length === 0) return null;
  return (
    <section className="project-sources-list" aria-label={t('project.sources')}>
      <h2>{t('project.sources')}</h2>
      <ul>
        {folders.map(({ path, mode }) => (
          <li key={path}>
            <Icon name="folder" size={14} />
            <code>{path}</code>
            <AccessBadge mode={mode} />
          </li>
        ))}
      </ul>
    </section>
  );
}
