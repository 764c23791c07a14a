/** The open files of the chat, one tab each. */
import { type FileTabs, tabsToClose } from '../../../src/application/files/file-tabs.ts';
import { parentFolder } from '../../../src/application/files/workspace-paths.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { type OpenRowMenu, type RowAction, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { useHasFileDraft } from '../drafts/use-file-drafts.ts';
import { UnsavedMark } from './unsaved-mark.tsx';
import { useTabStrip } from './use-tab-strip.ts';
import './file-tab-strip.css';

interface FileTabStripProps {
  readonly open: FileTabs;
  readonly onSelect: (path: string) => void;
  /** `from` is the tab on which that was asked. */
  readonly onClose: (paths: readonly string[], from: string) => void;
}

export function FileTabStrip({ open, onSelect, onClose }: FileTabStripProps) {
  const t = useT();
  const strip = useTabStrip(open.active);
  const names = open.tabs.map(lastSegment);
  const menu = useRowMenu<string>(t('files.tabMenu'), path => {
    const closes = (which: Parameters<typeof tabsToClose>[2], label: string): RowAction => {
      const paths = tabsToClose(open, path, which);
      return { id: which, label, disabled: paths.length === 0, run: () => onClose(paths, path) };
    };
    return [
      closes('this', t('files.tabClose')),
      closes('right', t('files.tabCloseRight')),
      closes('left', t('files.tabCloseLeft')),
      closes('all', t('files.tabCloseAll')),
    ];
  });
  return (
    <div {...strip} role="tablist" aria-label={t('files.openFiles')} className="file-tabs">
      {open.tabs.map(path => (
        <FileTab
          key={path}
          path={path}
          isActive={path === open.active}
          hasNamesake={names.indexOf(lastSegment(path)) !== names.lastIndexOf(lastSegment(path))}
          onSelect={() => onSelect(path)}
          onClose={() => onClose([path], path)}
          onMenu={menu.open}
        />
      ))}
      {menu.element}
    </div>
  );
}

interface FileTabProps {
  readonly path: string;
  readonly isActive: boolean;
  /** Another open file has the same name. */
  readonly hasNamesake: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
  readonly onMenu: OpenRowMenu<string>;
}

function FileTab({ path, isActive, hasNamesake, onSelect, onClose, onMenu }: FileTabProps) {
  const t = useT();
  const isUnsaved = useHasFileDraft(path);
  const name = lastSegment(path);
  return (
    <div className={classNames('file-tab', isActive && 'is-active', isUnsaved && 'is-unsaved')}>
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        title={path}
        className="file-tab-name"
        onClick={onSelect}
        // The middle button would otherwise scroll the strip.
        onMouseDown={event => event.button === 1 && event.preventDefault()}
        onAuxClick={event => event.button === 1 && onClose()}
        onContextMenu={event => onMenu(path, event, event.button === 2)}
        onKeyDown={({ key }) => key === 'Delete' && onClose()}
      >
        <FileIcon name={name} />
        <span>{name}</span>
        {hasNamesake && <span className="file-tab-folder">{lastSegment(parentFolder(path))}</span>}
      </button>
      <span className="file-tab-end">
        {isUnsaved && <UnsavedMark />}
        <IconButton
          icon="x"
          size="xs"
          tabIndex={-1}
          label={t('files.closeTab', { name })}
          onClick={onClose}
        />
      </span>
    </div>
  );
}
