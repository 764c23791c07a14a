/** The files of a task: on one side what leads to them, on the other those that are open. */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { draftKeyOf } from '../../../src/application/chats/draft-store.ts';
import { EMPTY_FILE_TABS, FILE_TABS_MAX } from '../../../src/application/files/file-tabs.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import type { Resource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { useDiscardGuard } from '../drafts/use-discard-guard.tsx';
import type { RevealedLine } from '../editor/code-editor.tsx';
import type { PaneProps } from '../pane-props.ts';
import { FileViewer } from '../viewer/file-viewer.tsx';
import { FileTabStrip } from './file-tab-strip.tsx';
import { FilesSide } from './files-side.tsx';
import { FilesSplit } from './files-split.tsx';
import { useAgentFiles } from './use-agent-files.ts';
import { useFileRoots } from './use-file-roots.ts';
import { useFilesVersion } from './use-files-version.ts';
import './files-pane.css';

interface Reveal extends RevealedLine {
  readonly path: string;
}

export default function FilesPane({ active }: PaneProps) {
  const { roots, workFolder } = useFileRoots();
  if (roots.length === 0) return <NoRoots workFolder={workFolder} />;
  return <Files active={active} roots={roots} />;
}

function NoRoots({ workFolder }: { readonly workFolder: Resource<string> }) {
  const t = useT();
  if (workFolder.loading) return <LoadingBox className="pane-empty" size={20} />;
  if (workFolder.error === null) {
    return (
      <PaneEmpty
        icon="folder"
        title={t('workspace.noFolders')}
        hint={t('workspace.noFoldersHint')}
      />
    );
  }
  return (
    <PaneEmpty
      icon="alertCircle"
      title={t('workspace.viewFailed')}
      hint={errorMessageText(t, workFolder.error)}
    >
      <Button onClick={workFolder.reload}>{t('common.retry')}</Button>
    </PaneEmpty>
  );
}

interface FilesProps extends PaneProps {
  readonly roots: readonly PaneRoot[];
}

function Files({ active, roots }: FilesProps) {
  const t = useT();
  const { openFiles } = useApp();
  const chatKey = useStore(state => draftKeyOf(state.activeChatId));
  const open = useStore(({ ui }) => ui.openFiles[chatKey] ?? EMPTY_FILE_TABS);
  const agentFiles = useAgentFiles(active);
  const { version, refresh } = useFilesVersion(active, agentFiles.ids);
  const { guard, element } = useDiscardGuard();
  const [isFileShown, showFile] = useState(true);
  const [reveal, setReveal] = useState<Reveal>();
  const reveals = useRef(0);

  const openFile = useLatest((path: string, line?: number) => {
    const [oldest] = open.tabs;
    const needsRoom = open.tabs.length >= FILE_TABS_MAX && !open.tabs.includes(path);
    guard(needsRoom && oldest !== undefined ? [oldest] : [], () => {
      openFiles.openFileTab(chatKey, path);
      showFile(true);
      // A file that is opened anew without a line must not begin with one from before.
      reveals.current += 1;
      setReveal(line === undefined ? undefined : { path, line, nonce: reveals.current });
    });
  });
  useFileRequest(chatKey, openFile);

  return (
    <>
      <FilesSplit
        selected={isFileShown && open.active !== null}
        side={
          <FilesSide
            roots={roots}
            version={version}
            active={active}
            agentFiles={agentFiles}
            selected={open.active}
            onOpen={openFile}
            refresh={refresh}
          />
        }
        main={covering => (
          <>
            {open.active === null ? (
              <PaneEmpty icon="file" title={t('files.pickTitle')} hint={t('files.pickHint')} />
            ) : (
              <FileTabStrip
                open={open}
                onSelect={path => openFiles.openFileTab(chatKey, path)}
                onClose={(paths, from) =>
                  guard(paths, () => openFiles.closeFileTabs(chatKey, paths, from))
                }
              />
            )}
            {open.tabs.map(path => (
              <FileViewer
                key={path}
                path={path}
                roots={roots}
                version={version}
                hidden={!active || path !== open.active}
                onBack={covering ? () => showFile(false) : undefined}
                reveal={reveal?.path === path ? reveal : undefined}
              />
            ))}
          </>
        )}
      />
      {element}
    </>
  );
}

/** Opens the file that something outside of the pane has asked for. */
function useFileRequest(chatKey: string, openFile: (path: string) => void): void {
  const app = useApp();
  const request = useStore(({ ui }) => ui.fileRequest);
  useEffect(() => {
    if (request?.chatId !== chatKey) return;
    app.patchUi({ fileRequest: null });
    openFile(request.path);
  }, [app, request, chatKey, openFile]);
}

/** Always the same function, which does what the one of the last drawing does. */
function useLatest<Arguments extends readonly unknown[]>(
  act: (...given: Arguments) => void,
): (...given: Arguments) => void {
  const latest = useRef(act);
  useLayoutEffect(() => {
    latest.current = act;
  });
  return useCallback((...given) => latest.current(...given), []);
}
