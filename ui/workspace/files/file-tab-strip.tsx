/** The open files of the chat, one tab each. */
import { type FileTabs, tabsToClose } from '../../../src/application/files/file-tabs.ts';
import { parentFolder } from '../../../src/application/files/workspace-paths.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { readablePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { type OpenRowMenu, type RowAction, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { useHasFileDraft } from '../drafts/use-file-drafts.ts';
import { StripTab, TabStrip } from '../tab-strip/tab-strip.tsx';
import { UnsavedMark } from './unsaved-mark.tsx';
import './file-tab-strip.css';

interface FileTabStripProps {
  readonly open: FileTabs;
  readonly onSelect: (path: string) => void;
  /** `from` is the tab on which that was asked. */
  readonly onClose: (paths: readonly string[], from: string) => void;
}

export function FileTabStrip({ open, onSelect, onClose }: FileTabStripProps) {
  const t = useT();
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
    <TabStrip label={t('files.openFiles')} active={open.active}>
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
    </TabStrip>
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
    <StripTab
      isActive={isActive}
      className={isUnsaved && 'is-unsaved'}
      title={readablePath(path)}
      closeLabel={t('files.closeTab', { name })}
      onSelect={onSelect}
      onClose={onClose}
      onContextMenu={event => onMenu(path, event, event.button === 2)}
      mark={isUnsaved && <UnsavedMark />}
    >
      <FileIcon name={name} />
      <span>{name}</span>
      {hasNamesake && <span className="file-tab-folder">{lastSegment(parentFolder(path))}</span>}
    </StripTab>
  );
}
