/** The changed files of a repository in their folders. */
import { useMemo, useState } from 'react';
import {
  buildChangeTree,
  type ChangedFile,
  type ChangedFolder,
  type ChangeTreeNode,
} from '../../../src/application/workspace/changes/change-tree.ts';
import type { FileChange } from '../../../src/domain/git/repository-changes.ts';
import { useT } from '../../app/use-t.ts';
import { ChangeCount } from '../../chats/journal/change-count.tsx';
import { FileIcon } from '../../files/file-icon.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { TreeRegion } from '../files/tree-region.tsx';
import { ChangeLetter } from './change-status.tsx';
import './change-tree.css';

interface ChangeTreeProps {
  readonly label: string;
  readonly changes: readonly FileChange[];
  /** The path of the file that is shown, if it is one of these. */
  readonly selected: string | null;
  readonly onSelect: (change: FileChange) => void;
}

export function ChangeTreeView({ label, changes, selected, onSelect }: ChangeTreeProps) {
  const nodes = useMemo(() => buildChangeTree(changes), [changes]);
  return (
    <TreeRegion label={label}>
      <ChangeTreeNodes nodes={nodes} level={1} selected={selected} onSelect={onSelect} />
    </TreeRegion>
  );
}

interface LevelProps extends Pick<ChangeTreeProps, 'selected' | 'onSelect'> {
  readonly level: number;
}

function ChangeTreeNodes({
  nodes,
  ...props
}: LevelProps & { readonly nodes: readonly ChangeTreeNode<FileChange>[] }) {
  return nodes.map(node =>
    node.kind === 'dir' ? (
      <ChangeTreeFolder key={`${node.path}/`} folder={node} {...props} />
    ) : (
      <ChangeFileRow key={node.change.path} file={node} {...props} />
    ),
  );
}

function ChangeTreeFolder({
  folder,
  ...props
}: LevelProps & { readonly folder: ChangedFolder<FileChange> }) {
  const [open, setOpen] = useState(true);
  const { name, path, additions, deletions, children } = folder;
  return (
    <>
      <button
        type="button"
        role="treeitem"
        className="change-row"
        title={path}
        aria-level={props.level}
        aria-expanded={open}
        style={{ '--tree-level': props.level }}
        onClick={() => setOpen(!open)}
      >
        <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} />
        <span className="change-row-name">{name}</span>
        <ChangeCount additions={additions} deletions={deletions} />
      </button>
      {open && (
        // biome-ignore lint/a11y/useSemanticElements: a group of a tree is no set of fields
        <div role="group">
          <ChangeTreeNodes {...props} nodes={children} level={props.level + 1} />
        </div>
      )}
    </>
  );
}

function ChangeFileRow({
  file: { name, change },
  level,
  selected,
  onSelect,
}: LevelProps & { readonly file: ChangedFile<FileChange> }) {
  const t = useT();
  const { path, status, additions, deletions, binary } = change;
  const counts = binary ? t('changes.binary') : `+${additions} −${deletions}`;
  return (
    <button
      type="button"
      role="treeitem"
      className={classNames('change-row', status === 'deleted' && 'is-deleted')}
      title={path}
      aria-label={[name, counts, t(`changes.status.${status}`)].join(', ')}
      aria-level={level}
      aria-selected={path === selected}
      style={{ '--tree-level': level }}
      onClick={() => onSelect(change)}
    >
      <FileIcon name={name} />
      <span className="change-row-name">{name}</span>
      {binary ? (
        <span className="change-row-note">{t('changes.binary')}</span>
      ) : (
        <ChangeCount additions={additions} deletions={deletions} />
      )}
      <ChangeLetter status={status} />
    </button>
  );
}
