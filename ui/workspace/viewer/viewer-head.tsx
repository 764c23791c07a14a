/** Names the file above its view, and holds what can be done with it. */

import { rootContaining } from '../../../src/application/files/workspace-paths.ts';
import { isWholeText } from '../../../src/domain/files/file-listings.ts';
import {
  isRemoteWorkspacePath,
  readablePath,
} from '../../../src/domain/servers/remote-workspace-path.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { FileText } from './use-file-text.ts';

export interface FileRoot {
  readonly path: string;
  readonly label: string;
}

interface ViewerHeadProps {
  readonly path: string;
  readonly roots: readonly FileRoot[];
  readonly file: FileText;
  /** What describes something shows that or its source; null for what has only one view. */
  readonly mode: 'drawn' | 'source' | null;
  readonly onMode: (mode: 'drawn' | 'source') => void;
  readonly onFind: () => void;
  readonly onBack: (() => void) | undefined;
}

export function ViewerHead({ path, roots, file, mode, onMode, onFind, onBack }: ViewerHeadProps) {
  const t = useT();
  const { capabilities } = useApp();
  const shown = shownPath(path, roots, capabilities.executionPlatform);
  const isWhole = file.content !== null && isWholeText(file.content);
  const editable = isWhole && !file.readOnly;
  return (
    <div className="viewer-head">
      {onBack && (
        <IconButton size="sm" icon="arrowLeft" label={t('common.back')} onClick={onBack} />
      )}
      <span className="viewer-path" title={isRemoteWorkspacePath(path) ? shown : path}>
        {/* Cut at its beginning: the name at the end matters most. */}
        <bdi>{shown}</bdi>
      </span>
      {file.draft && (
        <Button
          size="sm"
          variant="primary"
          title={`${t('files.save')} (${t('shortcuts.save')})`}
          disabled={file.saving}
          onClick={file.save}
        >
          {t('files.save')}
        </Button>
      )}
      {mode === 'source' && (
        <IconButton
          size="sm"
          icon="eye"
          label={t('files.preview')}
          onClick={() => onMode('drawn')}
        />
      )}
      {mode === 'drawn' && (
        <IconButton
          size="sm"
          icon={editable ? 'pencil' : 'fileCode'}
          label={t(editable ? 'files.edit' : 'files.source')}
          onClick={() => onMode('source')}
        />
      )}
      {isWhole && (
        <IconButton
          size="sm"
          icon="search"
          label={`${t('files.find.open')} (${t('shortcuts.find')})`}
          onClick={onFind}
        />
      )}
      <OtherWays path={path} />
    </div>
  );
}

/** Where else the file can be seen. */
function OtherWays({ path }: { readonly path: string }) {
  const t = useT();
  const { capabilities, fileActions } = useApp();
  if (!capabilities.nativeApps || isRemoteWorkspacePath(path)) {
    return (
      <IconButton
        size="sm"
        icon="download"
        label={t('files.download')}
        onClick={() => fileActions.saveCopy(path)}
      />
    );
  }
  return (
    <>
      <IconButton
        size="sm"
        icon="folderOpen"
        label={t('common.showInFolder')}
        onClick={() => fileActions.showInFolder(path)}
      />
      <IconButton
        size="sm"
        icon="externalLink"
        label={t('files.openSystem')}
        onClick={() => fileActions.openFile(path)}
      />
    </>
  );
}

function shownPath(path: string, roots: readonly FileRoot[], platform: string): string {
  const root = rootContaining(path, roots, platform);
  if (!root) return path;
  const inRoot = readablePath(path).slice(readablePath(root.path).length);
  const rest = inRoot.split(/[\\/]/).filter(Boolean);
  return [root.label, ...rest].join('/');
}
