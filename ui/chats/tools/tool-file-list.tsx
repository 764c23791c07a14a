import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { Button } from '../../kit/button.tsx';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { useShownPath } from '../parts/use-shown-path.ts';
import { useFold } from './output-frame.tsx';
import './tool-file-list.css';

const FILES_PREVIEW = 6;
const FILES_WINDOW_MIN = 80;
const ROW_PX = 24;

/** The files that a step has touched. */
export function ToolFileList({ files }: { readonly files: readonly string[] }) {
  const t = useT();
  const { hidden, showAll } = useFold('files.all', files.length, FILES_PREVIEW);
  return (
    <ul className="tool-files">
      <WindowedList
        as="li"
        items={hidden > 0 ? files.slice(0, FILES_PREVIEW) : files}
        itemKey={rowIndex}
        renderItem={renderPath}
        itemText={String}
        threshold={FILES_WINDOW_MIN}
        estimate={ROW_PX}
      />
      {hidden > 0 && (
        <li className="tool-files-more">
          <Button variant="text" size="sm" onClick={showAll}>
            {t('chat.step.filesHidden', { count: hidden })}
          </Button>
        </li>
      )}
    </ul>
  );
}

export function ToolFilePath({ path }: { readonly path: string }) {
  const t = useT();
  const shown = useShownPath(path);
  const place = [shown.inWorkFolder && t('workspace.workFolder'), shown.path];
  return (
    <span className="tool-file" title={path}>
      <FileIcon name={path} size={14} />
      <span className="selectable">{place.filter(Boolean).join(' / ')}</span>
    </span>
  );
}

function renderPath(path: string) {
  return <ToolFilePath path={path} />;
}

function rowIndex(_: string, index: number): number {
  return index;
}
