/** What leads to the files: their tree, their names and their texts. */
import { useEffect, useState } from 'react';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { FileTree } from '../../../src/application/workspace/file-tree.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { MountWhen } from '../../routes/lazy-views.tsx';
import { TextSearchPane } from '../search/text-search-pane.tsx';
import { FileFindList } from './file-find-list.tsx';
import { FileTreeView } from './file-tree-view.tsx';
import type { AgentFiles } from './use-agent-files.ts';
import { useChangeMarks } from './use-change-marks.ts';

interface FilesSideProps {
  readonly roots: readonly PaneRoot[];
  readonly version: number;
  readonly active: boolean;
  readonly agentFiles: AgentFiles;
  readonly selected: string | null;
  readonly onOpen: (path: string, line?: number) => void;
  /** Files have changed, or the user wants to be sure. */
  readonly refresh: () => void;
}

export function FilesSide({
  roots,
  version,
  active,
  agentFiles,
  selected,
  onOpen,
  refresh,
}: FilesSideProps) {
  const t = useT();
  const { ports } = useApp();
  const [mode, setMode] = useState<'tree' | 'search'>('tree');
  const [filter, setFilter] = useState('');
  const [tree] = useState(() => new FileTree(path => ports.files.list(path)));
  const changes = useChangeMarks(roots, version);
  const query = filter.trim();

  useEffect(() => tree.show(roots, version), [tree, roots, version]);

  return (
    <>
      <div className="files-side-head">
        <SegmentedControl
          label={t('files.side.label')}
          className="segmented files-side-mode"
          value={mode}
          onChange={setMode}
          options={[
            { value: 'tree', label: t('files.side.tree') },
            { value: 'search', label: t('files.side.search') },
          ]}
        />
        <IconButton icon="refresh" size="sm" label={t('common.refresh')} onClick={refresh} />
      </div>
      <div className="files-side-body" hidden={mode !== 'tree'}>
        <TextField
          type="search"
          icon="search"
          className="files-filter"
          aria-label={t('files.filter')}
          placeholder={t('files.filter')}
          spellCheck={false}
          value={filter}
          onChange={event => setFilter(event.target.value)}
          onKeyDown={event => {
            if (event.key !== 'Escape' || filter === '') return;
            event.stopPropagation();
            setFilter('');
          }}
        />
        {query !== '' && (
          <div className="files-side-scroll">
            <FileFindList
              roots={roots}
              query={query}
              version={version}
              selected={selected}
              onSelect={onOpen}
              onRetry={refresh}
            />
          </div>
        )}
        <div className="files-side-scroll" hidden={query !== ''}>
          <FileTreeView
            tree={tree}
            selected={selected}
            changes={changes}
            isAgents={agentFiles.has}
            onOpen={onOpen}
            onChanged={refresh}
          />
        </div>
      </div>
      <div className="files-side-body" hidden={mode !== 'search'}>
        <MountWhen when={mode === 'search'}>
          <TextSearchPane
            roots={roots}
            version={version}
            active={active && mode === 'search'}
            onOpen={onOpen}
            onReplaced={refresh}
          />
        </MountWhen>
      </div>
    </>
  );
}
