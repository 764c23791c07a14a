/** The row over the composer: where the task runs, in which project, and with which folders. */
import type { ComposerProject } from '../../src/application/composer/composer-project.ts';
import type { PlaceChip } from '../../src/application/composer/place-chip.ts';
import { settingLabel } from '../../src/application/tasks/setting-labels.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { GitBranchChip } from '../git/git-branch-chip.tsx';
import { Chip } from '../kit/chip.tsx';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import type { ChipBinding } from './use-popover-anchors.ts';
import './composer-tray.css';

const FOLDERS_NAMED = 2;

interface ComposerTrayProps {
  readonly place: PlaceChip;
  /** Absent where the place can't be chosen. */
  readonly placeBinding?: ChipBinding | undefined;
  readonly project: ComposerProject | null;
  /** Absent for a task that has begun: its project can't be chosen here any more. */
  readonly projectBinding: ChipBinding | undefined;
  readonly folders: readonly TaskFolder[];
  /** Absent for a task that can't be given any. */
  readonly foldersBinding: ChipBinding | undefined;
  /** The task's only folder, whose branch is shown. */
  readonly repository: string | undefined;
}

export function ComposerTray(props: ComposerTrayProps) {
  const { place, placeBinding, project, projectBinding, folders, foldersBinding, repository } =
    props;
  const t = useT();
  return (
    <fieldset className="composer-tray" aria-label={t('composer.tray')}>
      {placeBinding ? (
        <Chip
          {...placeBinding}
          icon={place.icon}
          className="composer-tray-place"
          aria-label={settingLabel(t('remote.target'), place.label)}
          title={place.title}
        >
          {place.label}
        </Chip>
      ) : (
        <Fact {...place} />
      )}
      {projectBinding ? (
        <ProjectChip binding={projectBinding} name={project?.name} />
      ) : (
        project && (
          <Fact
            icon="folder"
            label={project.name}
            title={settingLabel(t('composer.project'), project.name)}
          />
        )
      )}
      {foldersBinding && (
        <FoldersChip
          binding={foldersBinding}
          paths={folders.map(({ path }) => path)}
          project={project}
        />
      )}
      {repository !== undefined && <GitBranchChip key={repository} folder={repository} />}
    </fieldset>
  );
}

interface ProjectChipProps {
  readonly binding: ChipBinding;
  readonly name: string | undefined;
}

function ProjectChip({ binding, name }: ProjectChipProps) {
  const t = useT();
  const shown = name ?? t('composer.project.choose');
  return (
    <Chip
      {...binding}
      icon="folder"
      className={classNames('composer-tray-project', name && 'is-chosen')}
      aria-label={settingLabel(t('composer.project'), shown)}
      aria-description={name ? undefined : t('composer.project.noneChosen')}
      title={shown}
    >
      {shown}
    </Chip>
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
  readonly project: ComposerProject | null;
}

function FoldersChip({ binding, paths, project }: FoldersChipProps) {
  const t = useT();
  const isOfProject = (path: string) => project?.folders.includes(path) ?? false;
  // A project is usually called after its folder: the chip beside this one says that word already.
  const named = paths.filter(path => !isOfProject(path) || lastSegment(path) !== project?.name);
  const label = settingLabel(t('composer.add'), paths.join(', ') || t('composer.foldersNone'));
  const title = paths.join('\n') || t('composer.folders.add');
  if (named.length === 0) {
    return (
      <Chip {...binding} icon="plus" caret={false} aria-label={label} title={title}>
        {t('composer.add')}
      </Chip>
    );
  }
  return (
    <Chip {...binding} className="composer-tray-folders" aria-label={label} title={title}>
      {named.slice(0, FOLDERS_NAMED).map(path => (
        <span key={path} className="composer-tray-folder">
          <Icon name={isOfProject(path) ? 'lock' : 'folderOpen'} />
          <span className="composer-tray-name">{lastSegment(path) || path}</span>
        </span>
      ))}
      {named.length > FOLDERS_NAMED && <span>+{named.length - FOLDERS_NAMED}</span>}
    </Chip>
  );
}
