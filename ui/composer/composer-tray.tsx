/** The row over the composer: where the task runs, in which project, and with which folders. */
import type { ComposerProject } from '../../src/application/composer/composer-project.ts';
import type { PlaceChip } from '../../src/application/composer/place-chip.ts';
import { settingLabel } from '../../src/application/tasks/setting-labels.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Chip } from '../kit/chip.tsx';
import { Icon } from '../kit/icon.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import type { ChipBinding } from './use-popover-anchors.ts';
import './composer-tray.css';

const FOLDERS_NAMED = 2;

interface ComposerTrayProps {
  readonly place: PlaceChip;
  readonly project: ComposerProject | null;
  readonly folders: readonly TaskFolder[];
  readonly foldersBinding: ChipBinding;
}

export function ComposerTray({ place, project, folders, foldersBinding }: ComposerTrayProps) {
  const t = useT();
  const paths = folders.map(({ path }) => path);
  // A project is usually called after its folder: the chip says that word already.
  const namedByChip = paths
    .slice(0, FOLDERS_NAMED)
    .some(path => project?.folders.includes(path) && lastSegment(path) === project.name);
  return (
    <fieldset className="composer-tray" aria-label={t('composer.tray')}>
      <Fact {...place} />
      {project && !namedByChip && (
        <Fact
          icon="folder"
          label={project.name}
          title={settingLabel(t('composer.project'), project.name)}
        />
      )}
      <FoldersChip binding={foldersBinding} paths={paths} locked={project?.folders ?? []} />
    </fieldset>
  );
}

interface FactProps {
  readonly icon: IconName;
  readonly label: string;
  readonly title: string;
}

/** Stands among the chips, but can't be changed here. */
function Fact({ icon, label, title }: FactProps) {
  return (
    <span className="composer-tray-fact" title={title}>
      <Icon name={icon} />
      <span className="composer-tray-name">{label}</span>
    </span>
  );
}

interface FoldersChipProps {
  readonly binding: ChipBinding;
  readonly paths: readonly string[];
  readonly locked: readonly string[];
}

function FoldersChip({ binding, paths, locked }: FoldersChipProps) {
  const t = useT();
  const label = settingLabel(t('composer.add'), paths.join(', ') || t('composer.foldersNone'));
  if (paths.length === 0) {
    return (
      <Chip
        {...binding}
        icon="plus"
        caret={false}
        aria-label={label}
        title={t('composer.folders.add')}
      >
        {t('composer.add')}
      </Chip>
    );
  }
  return (
    <Chip
      {...binding}
      className="composer-tray-folders"
      aria-label={label}
      title={paths.join('\n')}
    >
      {paths.slice(0, FOLDERS_NAMED).map(path => (
        <span key={path} className="composer-tray-folder">
          <Icon name={locked.includes(path) ? 'lock' : 'folderOpen'} />
          <span className="composer-tray-name">{lastSegment(path) || path}</span>
        </span>
      ))}
      {paths.length > FOLDERS_NAMED && <span>+{paths.length - FOLDERS_NAMED}</span>}
    </Chip>
  );
}
