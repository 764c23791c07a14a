/** What a search has found, file by file. */
import {
  type FoundTexts,
  folderHint,
  rangeCount,
} from '../../../src/application/workspace/search/find-across-roots.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { TextSearchLine } from './text-search-line.tsx';
import './text-search-results.css';

interface FileHandlers {
  readonly onToggle: (path: string) => void;
  /** What will stand in the place of a match; null while nothing is to be replaced. */
  readonly preview: ((matched: string) => string) | null;
  readonly busy: boolean;
  readonly onReplace: (file: FoundTexts) => void;
  readonly onDismiss: (path: string) => void;
  readonly onOpen: (path: string, line: number) => void;
}

interface TextSearchResultsProps extends FileHandlers {
  readonly files: readonly FoundTexts[];
  /** The paths of files whose lines are folded. */
  readonly collapsed: ReadonlySet<string>;
}

const ROW_PX = 28;
const LINE_PX = 24;

export function TextSearchResults({ files, collapsed, ...handlers }: TextSearchResultsProps) {
  const t = useT();
  return (
    <ul className="text-search-results" aria-label={t('files.search.results')}>
      <WindowedList
        as="li"
        items={files}
        itemKey={({ path }) => path}
        estimate={({ path, matches }) =>
          ROW_PX + (collapsed.has(path) ? 0 : matches.length * LINE_PX)
        }
        renderItem={file => (
          <FoundFile file={file} open={!collapsed.has(file.path)} {...handlers} />
        )}
      />
    </ul>
  );
}

interface FoundFileProps extends FileHandlers {
  readonly file: FoundTexts;
  readonly open: boolean;
}

function FoundFile({
  file,
  open,
  preview,
  busy,
  onToggle,
  onReplace,
  onDismiss,
  onOpen,
}: FoundFileProps) {
  const t = useT();
  const { path, matches } = file;
  const name = lastSegment(path);
  return (
    <>
      <div className="text-search-file">
        <button
          type="button"
          className="text-search-file-main"
          title={readablePath(path)}
          aria-expanded={open}
          onClick={() => onToggle(path)}
        >
          <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} />
          <FileIcon name={name} />
          <span className="text-search-name">{name}</span>
          <span className="text-search-folder">{folderHint(file)}</span>
          <span className="text-search-count">{rangeCount(file)}</span>
        </button>
        <span className="text-search-actions">
          {preview && (
            <IconButton
              icon="check"
              size="xs"
              label={t('files.search.replaceInFile')}
              disabled={busy}
              onClick={() => onReplace(file)}
            />
          )}
          <IconButton
            icon="x"
            size="xs"
            label={t('files.search.dismiss')}
            onClick={() => onDismiss(path)}
          />
        </span>
      </div>
      {open &&
        matches.map(line => (
          <button
            type="button"
            key={line.line}
            className="text-search-match"
            title={t('files.search.line', { line: line.line })}
            onClick={() => onOpen(path, line.line)}
          >
            <TextSearchLine line={line} preview={preview} />
            <span className="text-search-number">{line.line}</span>
          </button>
        ))}
    </>
  );
}
