import type { PeerFolderPage } from '../../../src/domain/computers/peer-files.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { Icon } from '../../kit/icon.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';

interface PeerFolderListProps {
  readonly page: PeerFolderPage | null;
  readonly loading: boolean;
  readonly disabled: boolean;
  /** Said where nothing is; null while that isn't known. */
  readonly emptyText: string | null;
  readonly chosen: readonly string[];
  readonly onOpen: (path: string) => void;
  readonly onToggle: (path: string) => void;
}

/** What lies in a folder of another computer. */
export function PeerFolderList(props: PeerFolderListProps) {
  const { page, loading, disabled, emptyText, chosen, onOpen, onToggle } = props;
  const t = useT();
  const folders = page?.folders ?? [];
  const files = page?.files ?? [];
  return (
    <div className="peer-picker-list" aria-busy={loading}>
      {folders.map(({ name, path }) => (
        <button
          key={path}
          type="button"
          className="peer-picker-row"
          disabled={disabled}
          onClick={() => onOpen(path)}
        >
          <Icon name="folder" />
          <span className="peer-picker-name">{name}</span>
          <Icon name="chevronRight" size={14} />
        </button>
      ))}
      {files.map(({ name, path }) => (
        <button
          key={path}
          type="button"
          className="peer-picker-row"
          aria-pressed={chosen.includes(path)}
          disabled={disabled}
          onClick={() => onToggle(path)}
        >
          {chosen.includes(path) ? <Icon name="check" /> : <FileIcon name={name} size={16} />}
          <span className="peer-picker-name">{name}</span>
        </button>
      ))}
      {emptyText !== null && folders.length + files.length === 0 && (
        <p className="peer-picker-empty">{emptyText}</p>
      )}
      {loading && !page && <LoadingBox className="peer-picker-empty" label={t('common.loading')} />}
    </div>
  );
}
